/*
 * Checks how stored settings, the person's status and new messages decide which sounds are
 * allowed. Each test calls `load`, which connects a fake core and has `Sounds` read the given
 * stored text. `Sounds` and `Presence` keep their state between tests, and the reaction that
 * reports to the core starts only at the first load, so the test that counts reports must run
 * first.
 */
import { runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { NewMessageView } from '../core_bridge/core'
import { connectFakeCore } from '../core_bridge/fake_core'
import { make } from '../core_bridge/wire'
import { Presence } from './presence'
import { friendCue, newMessageCue, Sounds } from './sounds'

/** Notices are drawn in a window, which these tests don't have. */
vi.mock('../toolkit/launchers', () => ({ showNotice: () => {} }))

const load = async (stored = '') => {
  const fake = connectFakeCore({
    getSetting: stored,
    setSetting: undefined,
    setSoundCues: undefined,
    playCue: undefined,
  })
  await Sounds.load()
  return fake
}

const message = (changes: Partial<NewMessageView>) =>
  make(NewMessageView, { communityId: 'books', channelId: 'general', ...changes })

const choose = (kinds: typeof Sounds.prefs.kinds) =>
  runInAction(() => {
    Sounds.prefs.kinds = kinds
  })

test('the core is told once for each change which sounds it may play, and none during "do not disturb"', async () => {
  // Must be set before loading: `me` isn't observable, and while it is undefined the reaction
  // doesn't read the statuses, so a later "dnd" wouldn't trigger it.
  Presence.me = 'ada'
  const fake = await load()
  expect(fake.asked('setSoundCues')).toEqual([
    {
      cues: [
        ...['join_other', 'leave_other', 'join_self', 'leave_self', 'mute', 'connection', 'stream', 'moved'],
        ...['message', 'mention', 'friend'],
      ],
      volume: 1,
    },
  ])
  // `in_call` isn't a cue, so the list stays structurally equal and nothing is sent.
  choose({ in_call: true })
  expect(fake.asked('setSoundCues')).toHaveLength(1)
  runInAction(() => Presence.statuses.set('ada', 'dnd'))
  expect(fake.asked('setSoundCues').at(-1)).toEqual({ cues: [], volume: 1 })
  runInAction(() => Presence.statuses.delete('ada'))
  expect(fake.asked('setSoundCues')).toHaveLength(3)
})

test('damaged settings keep their valid values', async () => {
  // Only `viewer` is both a known kind and a boolean. The volume 1.7 is cut to 1, and "no" leaves
  // sounds on because only `false` turns them off.
  await load('{"on": "no", "volume": 1.7, "kinds": {"viewer": true, "mute": "off", "gong": true}}')
  expect(JSON.parse(Sounds.prefs.toJson())).toEqual({ on: true, volume: 1, kinds: { viewer: true } })
  await load('{"volume":')
  expect(Sounds.prefs.isOn('viewer')).toBe(false)
})

test('each kind of news makes its own sound', async () => {
  const alone = { inVoice: false }
  const inVoice = { inVoice: true }
  const plain = message({})
  const direct = message({ communityId: 'bob', direct: true })
  const mention = message({ mentionsMe: true, direct: true })
  await load()
  expect(newMessageCue([plain], alone)).toBeUndefined()
  expect(newMessageCue([plain, direct], alone)).toBe('message')
  expect(newMessageCue([direct, mention], alone)).toBe('mention')
  expect([newMessageCue([mention], inVoice), friendCue(inVoice)]).toEqual([undefined, undefined])
  // The mention is also direct, so with `mention` off it falls through to `message`.
  choose({ in_call: true, mention: false })
  expect(newMessageCue([mention], inVoice)).toBe('message')
})
