import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { emptyOf, encode } from '../../src/core_bridge/wire'
import { openChannelId, randomId } from '../model/ids'
import { channelScope } from '../model/kind'
import { Content, Message, message, textContent } from '../model/rows'
import { normalized } from '../model/searched'
import { openDatabase } from './database'
import { Rows } from './rows'

test('words of deleted messages are removed from the file: immediately for one message, in parts for a whole channel', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-words-'))
  const database = openDatabase(folder)
  const rows = new Rows(database)
  const scope = channelScope(randomId(), openChannelId())
  const said = (text: string) => ({ ...emptyOf(Message), box: encode(Content, textContent(text)) })
  const find = (word: string) => rows.search([scope], [[[word]]], 9).length
  const isInFile = (word: string) => {
    database.pragma('wal_checkpoint(TRUNCATE)')
    return readFileSync(join(folder, 'node.db'), 'latin1').includes(word)
  }
  const ids = Array.from({ length: 300 }, randomId)
  for (const [i, id] of ids.entries()) rows.put(scope, message, id, said(`zebrafinch${i} quokkasong`))
  expect([find('quokka'), find('zebrafinch7'), isInFile('quokkasong')]).toEqual([9, 9, true])

  // what a word contains can't change the query
  expect([find('none" OR "quokka'), find('none" ) "')]).toEqual([0, 0])

  const [first = '', second = ''] = ids
  rows.put(scope, message, first, said('axolotldance'))
  rows.put(scope, message, first, { ...emptyOf(Message), withdrawn: true })
  rows.put(scope, message, second, said('wombatwaltz'))
  expect([find('axolotl'), find('wombat'), isInFile('axolotldance')]).toEqual([0, 1, false])

  rows.erase(scope)
  while (rows.tidyWords());
  expect([isInFile('quokkasong'), isInFile('wombatwaltz')]).toEqual([false, false])
  database.close()
  rmSync(folder, { recursive: true })
})

test('a search shows nothing of another channel’s message that has the same number in the index', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-words-'))
  const database = openDatabase(folder)
  const rows = new Rows(database)
  const said = (text: string) => ({ ...emptyOf(Message), box: encode(Content, textContent(text)) })
  const theirs = channelScope(randomId(), openChannelId())
  rows.put(theirs, message, randomId(), said('the price is 4711'))
  const born = rows.latest
  database
    .prepare("INSERT INTO scopes (number, id) SELECT number + 4095, 'between' FROM scopes WHERE id = ?")
    .run(theirs)
  const own = channelScope(randomId(), openChannelId())
  rows.bring(own, {
    kind: message.number,
    id: randomId(),
    value: encode(Message, said('x')),
    sealedWith: undefined,
    born,
  })
  const find = (scope: string, word: string) => rows.search([scope], [[[word]]], 9).length
  expect([find(own, 'x'), find(own, '4711'), find(theirs, '4711'), find(theirs, 'x')]).toEqual([1, 0, 1, 0])
  database.close()
  rmSync(folder, { recursive: true })
})

test('a text with thousands of accents on one letter is normalised quickly', () => {
  expect(normalized(`A${'\u0f74\u0f72'.repeat(500_000)}b`)).toMatch(/^a.{30}b$/u)
})
