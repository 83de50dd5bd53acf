/** Lists what each feature does on a home node. */
import type { HomeNode } from '../node/home_node'
import { serveAway } from './away/node'
import { serveBots } from './bots/node'
import { serveChannels } from './channels/node'
import { serveConversations } from './conversations/node'
import { serveDeletion } from './deletion/node'
import { serveDevices } from './devices/node'
import { serveDiscovery } from './discovery/node'
import { serveEmoji } from './emoji/node'
import { serveEvents } from './events/node'
import { serveFiles } from './files/node'
import { serveFollows } from './follows/node'
import { serveForums } from './forums/node'
import { serveFriends } from './friends/node'
import './games/model' // registers its signals, or the node wouldn't pass them on
import { serveGifs } from './gifs/node'
import { serveInvitations } from './invitations/node'
import { serveHandovers } from './members/handovers'
import { serveMembers } from './members/node'
import { serveMessages } from './messages/node'
import { serveModeration } from './moderation/node'
import { serveMoving } from './moving/node'
import { serveOwnRows } from './people/node'
import { servePortraits } from './people/portraits'
import { serveReports } from './people/reports'
import { servePins } from './pins/node'
import { serveProtection } from './protection/node'
import { serveRoles } from './roles/node'
import { serveSearch } from './search/node'
import { serveStorage } from './storage/node'
import { serveStreams } from './streams/node'
import { serveThreads } from './threads/node'
import { serveUpdates } from './updates/node'
import { serveVerification } from './verification/node'
import { serveVoice } from './voice/node'

/** One line a feature, in the order of their names. */
const features: readonly ((node: HomeNode) => void)[] = [
  serveAway,
  serveBots,
  serveChannels,
  serveConversations,
  serveDeletion,
  serveDevices,
  serveDiscovery,
  serveEmoji,
  serveEvents,
  serveFiles,
  serveFollows,
  serveForums,
  serveFriends,
  serveGifs,
  serveInvitations,
  serveHandovers,
  serveMembers,
  serveMessages,
  serveModeration,
  serveMoving,
  serveOwnRows,
  servePins,
  servePortraits,
  serveProtection,
  serveReports,
  serveRoles,
  serveSearch,
  serveStorage,
  serveStreams,
  serveThreads,
  serveUpdates,
  serveVerification,
  serveVoice,
]

/**
 * Call this once for a node, after its `rows`, `communities`, `files`, `changes` and other stores
 * exist: `serveMoving`, for one, takes them out of the node as soon as it is called and keeps
 * using those same objects in its handlers. It also hands `deleteLeft` to `repeatEvery`, so a
 * second call for the same node would set up that daily work twice.
 */
export const serveFeatures = (node: HomeNode) => {
  // Importing a feature's function isn't enough: its handlers are registered only when this loop
  // calls it, so a new one has to be in `features` too. Results are ignored, so a function that
  // returned a promise wouldn't be awaited. An error ends the loop: if `serveMoving` threw,
  // `serveAway` to `serveModeration` would have run, but `serveOwnRows` to `serveVoice` wouldn't.
  for (const serve of features) serve(node)
}
