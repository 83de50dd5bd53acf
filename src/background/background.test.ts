/*
 * Runs the background modules for idleness, presence, mutes, delivery and notifications against a
 * fake core. `connect` answers their requests from plain objects, which a test can change to play
 * a stored setting or another person's status. What the modules send is read back from the fake
 * core, and what they show is collected in `shown`. The modules keep state of their own, so
 * settings are loaded again before every test, and once more within a test after its stored values
 * have changed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EventItemView, NewMessageView, type Status } from '../core_bridge/core'
import { connectFakeCore } from '../core_bridge/fake_core'
import { make } from '../core_bridge/wire'
import { applyDelivery, deliveryDecision, Push, readDelivery } from './delivery'
import { IdleWatch } from './idle_watch'
import { channelMuteKey, communityMuteKey, endMute, isMuted, loadMutes, mutedUntil, setMute } from './mutes'
import { notifyNewMessages, notifyReminders } from './notifications'
import { loadNotifyPrefs, notifiableMessages, notifyPrefs, setCommunityNotify } from './notify_prefs'
import { amIDoNotDisturb, Presence, presenceOf } from './presence'

/** Notices are drawn in a window, which these tests don't have. */
vi.mock('../toolkit/launchers', () => ({ showNotice: () => {} }))

/** The notifications that the system was asked to show. */
const shown: [title: string, body: string][] = []

/**
 * Stands in for the browser's `Notification`. Permission is already granted, and constructing one
 * records its title and body instead of showing anything.
 */
class SystemNotification {
  static permission = 'granted'
  constructor(title: string, { body }: { body: string }) {
    shown.push([title, body])
  }
}

/** A core with stored settings and other people's statuses. */
const connect = (settings: Record<string, string> = {}, statuses: Record<string, Status> = {}) => {
  const fake = connectFakeCore({
    // A setting that was never stored reads as an empty string, which the modules have to take as
    // their default.
    getSetting: ({ key }) => settings[key] ?? '',
    setSetting: ({ key, value }) => {
      // Writes into the object that `getSetting` reads, so loading again after a save behaves like
      // a restart.
      settings[key] = value
    },
    setIdle: undefined,
    // Built anew for every request, so a status that a test deletes is gone at the next refresh.
    statuses: () => Object.entries(statuses).map(([userId, status]) => ({ userId, status })),
  })
  return { fake, settings, statuses }
}

const message = (changes: Partial<NewMessageView> = {}) =>
  make(NewMessageView, {
    communityId: 'books',
    channelId: 'general',
    communityName: 'Books',
    channelName: 'general',
    authorName: 'Ada',
    text: 'hello',
    ...changes,
  })

beforeEach(async () => {
  vi.useFakeTimers()
  vi.stubGlobal('Notification', SystemNotification)
  // Empties the array in place, since `SystemNotification` keeps adding to this same one.
  shown.length = 0
  connect()
  // Replaces the mutes and preferences that the previous test left in the modules. It has to come
  // after `connect`, whose empty settings it reads.
  await Promise.all([loadMutes(), loadNotifyPrefs()])
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('ten minutes without input make somebody idle once; the next input brings them back at once', async () => {
  const { fake } = connect()
  IdleWatch.touch()
  // the core may still have "idle" from a window that was closed
  expect(fake.asked('setIdle')).toEqual([{ idle: false }])
  // 599 seconds are just short of the ten minutes. The touch starts the count again, so another
  // 599 seconds still report nothing, although almost twenty minutes have passed in all.
  await vi.advanceTimersByTimeAsync(599_000)
  IdleWatch.touch()
  await vi.advanceTimersByTimeAsync(599_000)
  expect(fake.asked('setIdle')).toHaveLength(1)
  // Now 604 seconds have passed since the last input, which is over the limit.
  await vi.advanceTimersByTimeAsync(5_000)
  IdleWatch.touch()
  // Moves the clock by nothing, but lets pending promises finish.
  await vi.advanceTimersByTimeAsync(0)
  expect(fake.asked('setIdle')).toEqual([{ idle: false }, { idle: true }, { idle: false }])
  IdleWatch.stop()
  // Longer than the limit, so a watch that still ran would have reported idleness again.
  await vi.advanceTimersByTimeAsync(700_000)
  expect(fake.asked('setIdle')).toHaveLength(3)
})

test('presence follows the core, and keeps the last statuses while the core does not answer', async () => {
  const { statuses } = connect({}, { ada: 'dnd', bob: 'idle' })
  Presence.me = 'ada'
  await Presence.refresh()
  expect([presenceOf('ada'), presenceOf('bob'), presenceOf('eve'), amIDoNotDisturb()]).toEqual([
    'dnd',
    'idle',
    'offline',
    true,
  ])
  delete statuses.bob
  await Presence.refresh()
  expect(presenceOf('bob')).toBe('offline')
  // This core has no answer for `statuses`. A failed refresh must not turn everybody offline, so
  // Ada keeps her last status.
  connectFakeCore({})
  await Presence.refresh()
  expect(presenceOf('ada')).toBe('dnd')
})

test('a mute ends at its time, also after a restart; a permanent one only by hand', async () => {
  connect()
  const [channel, community] = [channelMuteKey('books', 'general'), communityMuteKey('games')]
  await setMute(channel, 900)
  await setMute(community, 'forever')
  // The length is given in seconds and the end in milliseconds: 900 becomes 900,000 from now. The
  // fake clock stands still, so the comparison is exact.
  expect(mutedUntil(channel)).toBe(Date.now() + 900_000)
  await loadMutes()
  // One millisecond before the end the mute still holds; at the end itself it is over.
  await vi.advanceTimersByTimeAsync(899_999)
  expect(isMuted(channel)).toBe(true)
  await vi.advanceTimersByTimeAsync(1)
  // A permanent mute has 0 as its end, so 0 here doesn't mean that the mute has run out.
  expect([isMuted(channel), mutedUntil(community)]).toEqual([false, 0])
  await endMute(community)
  await loadMutes()
  expect(isMuted(community)).toBe(false)
})

test('mutes and levels decide which messages cause notifications', async () => {
  // Neither stored value is taken as the level "all": the plain message is left out, while the
  // mention and the direct message pass.
  const { settings } = connect({ notify_communities: '[1]', notify: 'ALL' })
  const [plain, mention, direct] = [message(), message({ mentionsMe: true }), message({ direct: true })]
  const all = [plain, mention, direct]
  await loadNotifyPrefs()
  expect(notifiableMessages(all)).toEqual([mention, direct])
  settings.notify = 'off'
  await loadNotifyPrefs()
  await setCommunityNotify('books', 'all')
  // The community's own level beats the general "off". The direct message from `games` has no such
  // level and stays silent.
  expect(notifiableMessages([...all, message({ communityId: 'games', direct: true })])).toEqual(all)
  // Undefined removes the community's own level, so the general "off" applies again.
  await setCommunityNotify('books', undefined)
  expect(notifiableMessages(all)).toEqual([])
  await setCommunityNotify('books', 'mentions')
  await setMute(channelMuteKey('books', 'general'), 'forever')
  // The muted channel silences its mention and direct message too. What remains is the mention in
  // `help`.
  expect(notifiableMessages([...all, message({ channelId: 'help', mentionsMe: true })])).toHaveLength(1)
})

test('the connection is kept in the background unless the person chose otherwise', async () => {
  const { settings } = connect()
  await applyDelivery()
  expect([await readDelivery(), Push.stayConnected]).toEqual(['auto', true])
  settings.stay_connected = 'off'
  await applyDelivery()
  expect([await readDelivery(), Push.stayConnected]).toEqual(['off', false])
  // `stay_connected` is still "off" here, so a stored `delivery` takes precedence over it.
  settings.delivery = 'push'
  expect(await readDelivery()).toBe('push')
  expect(deliveryDecision('push', 'on')).toEqual({ push: true, stay: false })
})

test('one notification for each channel with news, mentions first, five at most', async () => {
  const notices = { plainText: (markup: string) => markup.replaceAll('*', ''), open: vi.fn() }
  const news = ['a', 'b', 'c', 'd', 'e', 'f'].map((channel) => message({ channelId: channel, channelName: channel }))
  const mention = message({ channelId: 'f', channelName: 'f', mentionsMe: true, text: '*you*' })
  // Six channels have news, one more than the limit. Channel `f` comes last but has the mention,
  // so it moves to the front; its two other messages become "+2 more".
  await notifyNewMessages([...news, mention, message({ channelId: 'f', channelName: 'f' })], notices)
  expect(shown).toHaveLength(5)
  expect(shown.slice(0, 2)).toEqual([
    ['Ada mentioned you in #f', 'you (+2 more)\nBooks'],
    ['Ada in #a', 'hello\nBooks'],
  ])

  shown.length = 0
  notifyPrefs.preview = false
  // The community is named like the author here, so the title has the name once. In the group the
  // names differ, and both appear.
  const direct = message({ channelId: 'y', direct: true, communityName: 'Ada' })
  const inGroup = message({ channelId: 'z', direct: true, communityName: 'Choir' })
  await notifyNewMessages([direct, inGroup, message({ channelId: 'x', missedCall: true })], notices)
  // Without previews the text is replaced by "New message", but a missed call is still named.
  expect(shown).toEqual([
    ['Ada', 'New message'],
    ['Ada · Choir', 'New message'],
    ['Ada in #general', 'Missed call\nBooks'],
  ])

  shown.length = 0
  notifyPrefs.system = false
  await notifyNewMessages(news, notices)
  expect(shown).toEqual([])
})

test('a reminder names the community and the place where there is one', async () => {
  const reminder = (changes: Partial<EventItemView>) => ({
    communityId: 'books',
    communityName: 'Books',
    event: make(EventItemView, { title: 'Reading', ...changes }),
  })
  // The three reminders differ in where the event is: nowhere in particular, at a place, or in a
  // channel, which is shown with "#".
  connectFakeCore({
    dueReminders: [reminder({}), reminder({ place: 'Library' }), reminder({ channelId: 'v', channelName: 'voice' })],
  })
  const notify = vi.fn()
  await notifyReminders(notify)
  expect(notify.mock.calls.map(([title, body]) => `${title}: ${body}`)).toEqual([
    'Reading is starting: Books',
    'Reading is starting: Books · Library',
    'Reading is starting: Books · #voice',
  ])
})
