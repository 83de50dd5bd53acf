/*
 * Checks, with a test node, that a key belongs to one action at a time, the mute key of the voice
 * settings included.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, TestNode } from '../../../tests/core_people'

let node: TestNode

beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('a key that does something else already is refused, until that has another key', async () => {
  const [ada] = await Person.gather(node, 'Ada')
  const bind = (action: string, key: string) => ada.ask(core.studioSetHotkey, { action, key, label: key })
  const settings = await ada.ask(core.voiceSettings)
  await ada.ask(core.setVoiceSettings, { settings: { ...settings, muteKey: 'F7', muteKeyLabel: 'F7' } })
  await bind('live', 'F8')
  // One key is taken by the voice settings, the other by the studio itself.
  for (const key of ['F7', 'F8'])
    await expect(bind('next', key)).rejects.toThrow('That key does something else already')
  // An action's own key doesn't count as taken, so it can be bound again.
  await bind('live', 'F8')
  await bind('live', 'F9')
  await bind('next', 'F8')
  const { hotkeys } = await ada.ask(core.studioLoad)
  // Without setups there are just the four fixed actions, in their fixed order.
  expect(hotkeys).toMatchObject([
    { action: 'live', key: 'F9' },
    { action: 'next', key: 'F8' },
    { key: '' },
    { key: '' },
  ])
})
