/** Starting: the account and its recovery words, versions, pictures, reminders, push delivery. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, bytes, f64, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'

export const AccountView = record('AccountView', {
  id: text, // the account's id
  name: text, // display name; when empty the id is shown
  serverAddress: text, // address of the home server
  keyStorage: text, // where this device keeps its key; "file" shows a warning
  wordsShown: bool, // the recovery words were shown already and are not fetched after opening
})
export type AccountView = Value<typeof AccountView>

export const RestoreView = record('RestoreView', {
  account: AccountView, // the opened account
  warnings: list(text), // warnings for the notice; empty: plain success notice
})
export type RestoreView = Value<typeof RestoreView>

export const NodeLatencyView = record('NodeLatencyView', {
  address: text, // the server's address
  latencyMs: optional(u32), // response time in milliseconds; absent: unreachable or not measured yet
})
export type NodeLatencyView = Value<typeof NodeLatencyView>

export const EventItemView = record('EventItemView', {
  id: text, // the event's id
  title: text, // title
  description: text, // description, may be empty
  place: text, // where it is held when not in a voice channel
  channelId: text, // its voice channel; empty: held elsewhere
  channelName: text, // that channel's name
  start: u64, // start, milliseconds since 1970
  end: u64, // end, milliseconds since 1970; 0: none
  interested: u32, // number of interested people
  meInterested: bool, // the user is interested
  creator: text, // name of the person who created it
  hasCover: bool, // it has a cover picture
  live: bool, // it is running now
})
export type EventItemView = Value<typeof EventItemView>

export const ReminderView = record('ReminderView', {
  communityId: text, // the community, opened by tapping the notification
  communityName: text, // its name, first part of the notification text
  event: EventItemView, // the event that is due
})
export type ReminderView = Value<typeof ReminderView>

export const VoicePlayView = record('VoicePlayView', {
  clipKey: text, // community, channel and message id joined with "/"; attachments add "#" and their index
  playing: bool, // the clip plays; false: paused
  unused3: bool,
  ended: bool, // the clip has ended
  positionMs: u32, // current position in milliseconds
  durationMs: u32, // length of the clip in milliseconds
  speed: f64, // playback speed, 1.0 normal
  unused8: text,
})
export type VoicePlayView = Value<typeof VoicePlayView>

export const appVersion = syncOperation(8, {}, text)
export const avatar = asyncOperation(13, { userId: text }, optional(bytes))
export const checkNode = syncOperation(40, { serverAddress: text }, text, { fails: true })
export const communityIcon = asyncOperation(53, { communityId: text }, optional(bytes))
export const confirmRecoveryWords = asyncOperation(55, {}, nothing)
export const createInvite = asyncOperation(60, { communityId: text, validDays: u32 }, text)
export const dueReminders = asyncOperation(81, {}, list(ReminderView))
export const gameSetup = syncOperation(125, { dataDirectory: text }, nothing)
export const hasAccount = syncOperation(133, { dataDirectory: text }, bool)
export const joinLink = asyncOperation(143, { joinAddress: text }, text)
export const linkAccount = asyncOperation(152, { dataDirectory: text, serverAddress: text, code: text }, RestoreView)
export const nativeNotifications = syncOperation(183, {}, bool)
export const newNotification = asyncOperation(186, { title: text, body: text }, nothing)
export const newSession = syncOperation(185, {}, nothing)
export const nodeLatencies = asyncOperation(187, {}, list(NodeLatencyView))
export const pushRegister = asyncOperation(
  215,
  { pushToken: text, wantsNotifications: bool, wantsVoiceNotices: bool },
  text,
)
export const pushUnregister = asyncOperation(216, {}, nothing)
export const recoveryWords = asyncOperation(222, {}, list(text))
export const restoreAccount = asyncOperation(
  237,
  { dataDirectory: text, serverAddress: text, recoveryWords: text },
  RestoreView,
)
export const setLocalizedTexts = syncOperation(
  275,
  { liveText: text, oneViewerText: text, manyViewersText: text },
  nothing,
)
export const setTranslations = syncOperation(291, { firstText: text, secondText: text }, nothing)
export const startAccount = asyncOperation(300, { dataDirectory: text, serverAddress: text, name: text }, AccountView)
export const studioOpen = asyncOperation(344, { unused1: text, unused2: u32, unused3: u32, unused4: text }, nothing)
export const unlockAccount = asyncOperation(
  369,
  { dataDirectory: text, serverAddress: text, recoveryWords: text },
  RestoreView,
)
export const voicePlayStatus = syncOperation(386, {}, optional(VoicePlayView))
