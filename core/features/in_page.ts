/** Lists what each feature does in the page, for an open account. */
import { OperationTable } from '../../src/core_bridge/serve'
import type { Session } from '../page/session'
import { listenForAccount, serveAccount } from './account/page'
import { serveAway } from './away/page'
import { listenForBots, serveBots } from './bots/page'
import { callsOf } from './calls/calls'
import { serveCalls } from './calls/page'
import { serveChannels } from './channels/page'
import { serveConnection } from './connection/page'
import { groupNames } from './conversations/group_name'
import { serveConversations } from './conversations/page'
import { listenForDeletion, serveDeletion } from './deletion/page'
import { historyOf } from './devices/history'
import { serveDevices } from './devices/page'
import { queuedRemovals } from './devices/removing'
import { serveDiscovery } from './discovery/page'
import { serveEmoji } from './emoji/page'
import { calendarOf } from './events/calendar'
import { serveEvents } from './events/page'
import { serveExport } from './export/page'
import { serveFeeds } from './feeds/page'
import { serveFiles } from './files/page'
import { serveFollows } from './follows/page'
import { serveForums } from './forums/page'
import { friendshipsOf } from './friends/friendships'
import { serveFriends } from './friends/page'
import { listenForGames, serveGames } from './games/page'
import { serveGifs } from './gifs/page'
import { serveInbox } from './inbox/page'
import { listenForInvitations, serveInvitations } from './invitations/page'
import { leavingOf } from './members/leaving'
import { serveMembers } from './members/page'
import { serveDrafts, serveSending } from './messages/page'
import { serveModeration } from './moderation/page'
import { listenForNames } from './moving/away'
import { serveMoving } from './moving/page'
import { serveNotifications } from './notifications/page'
import { newestOf } from './people/newest'
import { servePeople } from './people/page'
import { serveProfiles } from './people/profile'
import { servePins } from './pins/page'
import { serveProtection } from './protection/page'
import { serveRoles } from './roles/page'
import { serveSearch } from './search/page'
import { serveSecurity } from './security/page'
import { serveSounds } from './sounds/page'
import { soundboardOf } from './sounds/soundboard'
import { serveStorage } from './storage/page'
import { serveStreams } from './streams/page'
import { streamListOf } from './streams/stream_list'
import { serveStudio } from './studio/page'
import { studioOf } from './studio/studio'
import { serveThreads } from './threads/page'
import { listenForMarks, serveVerification } from './verification/page'
import { serveVoice } from './voice/page'
import { voiceOf } from './voice/voice'
import { serveVoiceNotes } from './voice_notes/page'
import { serveWebLogin } from './web_login/page'

/** The operations of each feature, in the order of their folders. */
const served: readonly ((table: OperationTable<Session>) => void)[] = [
  serveAccount,
  serveAway,
  serveBots,
  serveCalls,
  serveChannels,
  serveConnection,
  serveConversations,
  serveDeletion,
  serveDevices,
  serveDiscovery,
  serveEmoji,
  serveEvents,
  serveExport,
  serveFeeds,
  serveFiles,
  serveFollows,
  serveForums,
  serveFriends,
  serveGames,
  serveGifs,
  serveInbox,
  serveInvitations,
  serveMembers,
  serveDrafts,
  serveSending,
  serveModeration,
  serveMoving,
  serveNotifications,
  servePeople,
  serveProfiles,
  servePins,
  serveProtection,
  serveRoles,
  serveSearch,
  serveSecurity,
  serveSounds,
  serveStorage,
  serveStreams,
  serveStudio,
  serveThreads,
  serveVerification,
  serveVoice,
  serveVoiceNotes,
  serveWebLogin,
]

/** Features that listen to signals and changed rows. They start with the session, not when they are first used. */
const startedWithSession: readonly ((session: Session) => void)[] = [
  listenForAccount,
  listenForBots,
  listenForDeletion,
  streamListOf,
  groupNames,
  voiceOf,
  studioOf,
  soundboardOf,
  callsOf,
  historyOf,
  queuedRemovals,
  friendshipsOf,
  leavingOf,
  newestOf,
  listenForInvitations,
  listenForNames,
  listenForMarks,
  calendarOf,
  listenForGames,
]

/**
 * Builds a new table on each call and needs no session for it. The functions in `served` get the
 * table alone. A handler is given its session as the second argument when its operation is asked
 * for, as `serveGifs` shows, so a feature must take the session from there and not keep one while
 * it registers.
 */
export const sessionOperations = () => {
  const table = new OperationTable<Session>()
  // Each function adds its own operations through `table.serve`: `serveGifs`, for instance, adds
  // `gifsOffered`, `gifSearch` and `gifBytes`. A new feature therefore has to be imported and put
  // into `served`. The import alone registers nothing.
  for (const serve of served) serve(table)
  return table
}

/**
 * Unlike `sessionOperations`, this needs the session itself, since the listeners attach to it.
 * What the functions return is dropped here. Some of them are also called elsewhere for their
 * result, as `groupNames(session)` is when a conversation moves, so those have to bear being
 * called again with the same session.
 */
export const startFeatures = (session: Session) => {
  // Runs in the order of the list and waits for nothing: if one of the functions throws, those
  // after it aren't started, and a promise that one returned would go unnoticed. Work that takes
  // time has to handle its own errors, as `listenForMovedConversations` does for the messages it
  // sends on.
  for (const begin of startedWithSession) begin(session)
}
