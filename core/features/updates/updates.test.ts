/*
 * Checks when an update is offered: one test asks two nodes, with and without release settings,
 * and the other gives pairs of versions to isNewer.
 */
import { expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, TestNode } from '../../../tests/core_people'
import { isNewer } from './model'

test('people whose home node runs a newer version are told what is new and where to get it', async () => {
  const silent = await TestNode.start()
  const release = { VELWYN_UPDATE_PLACE: 'https://chat.example.org/velwyn', VELWYN_UPDATE_NOTES: 'Voices are clearer.' }
  const node = await silent.startAnother(release)
  const [anna, ben] = [await Person.create('Anna', node), await Person.create('Ben', silent)]
  expect(await anna.ask(core.checkUpdate)).toMatchObject({
    version: expect.stringMatching(/^\d/),
    notes: 'Voices are clearer.',
    downloadPlace: 'https://chat.example.org/velwyn',
  })
  // Ben's node has no place set, which is enough for findUpdate to return undefined.
  expect(await ben.ask(core.checkUpdate)).toBeUndefined()
  await node.end()
  await silent.end()
})

// Parts are compared as numbers, so 0.10.0 is newer than 0.9.3, though plain text order would say
// otherwise. The last version fails the pattern and is never newer.
test.each([
  ['0.10.0', '0.9.3', true],
  ['1.0', '0.9.3', true],
  ['0.9.3', '0.9.3', false],
  ['0.9.2', '0.9.3', false],
  ['<b>9</b>', '0.9.3', false],
])('%s is newer than %s: %s', (version, own, newer) => {
  expect(isNewer(version, own)).toBe(newer)
})
