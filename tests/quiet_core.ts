/** A fake core for tests of the home screen. It answers the calls that the screen makes while nobody uses it, and has no news. */
import { DraftView, HistoryProgressView, VerifyView } from '../src/core_bridge/core'
import { type Answers, connectFakeCore } from '../src/core_bridge/fake_core'
import { make } from '../src/core_bridge/wire'

export const connectQuietCore = (answers: Answers) => {
  const settings = new Map<string, string>()
  const fake = connectFakeCore({
    linesUpdate: { token: '1', lines: [] },
    newMessages: [],
    blockedIds: [],
    typingNames: [],
    checkInvites: [],
    friends: [],
    friendNews: [],
    dataChanged: false,
    earlierMessages: 'nothing',
    dueReminders: [],
    scheduledEvents: [],
    statuses: [],
    outbox: [],
    flushOutbox: 0,
    gifsOffered: true,
    prefetchRecent: 0,
    cleanUp: 0,
    maxMessageLength: 4000,
    sync: undefined,
    syncCommunity: undefined,
    markRead: undefined,
    markThreadRead: undefined,
    pageActive: undefined,
    phase: undefined,
    setIdle: undefined,
    setSoundCues: undefined,
    playCue: undefined,
    ringStop: undefined,
    voiceRooms: [],
    gameCheck: false,
    gameRoom: '',
    gameRoomOpen: undefined,
    gameRoomClose: undefined,
    latency: { heading: 'home', lossPercent: 0 },
    voiceLeave: undefined,
    avatar: undefined,
    historyProgress: make(HistoryProgressView, {}),
    verifyInfo: make(VerifyView, {}),
    joinSurge: undefined,
    communityIcon: undefined,
    keptDraft: make(DraftView, {}),
    keepDraft: undefined,
    getSetting: ({ key }) => settings.get(key) ?? '',
    setSetting: ({ key, value }) => {
      settings.set(key, value)
    },
    ...answers,
  })
  return { fake, settings }
}
