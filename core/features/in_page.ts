/** Everything that the page serves for an open account: a line for each feature. */
import { OperationTable } from '../../src/core_bridge/serve'
import type { Session } from '../page/session'
import { serveAccount } from './account/page'
import { serveBots } from './bots/page'
import { serveCalls } from './calls/page'
import { serveConnection } from './connection/page'
import { serveEmoji } from './emoji/page'
import { serveEvents } from './events/page'
import { serveFeeds } from './feeds/page'
import { serveAttachments } from './files/page'
import { serveFriends } from './friends/page'
import { serveGifs } from './gifs/page'
import { serveInvitations } from './invitations/page'
import { serveModeration } from './members/page'
import { serveLimits } from './messages/limits'
import { serveSending } from './messages/page'
import { serveMoving } from './moving/page'
import { serveNotifications } from './notifications/page'
import { servePeople } from './people/page'
import { serveProtection } from './protection/page'
import { serveFinding } from './search/page'
import { serveStorage } from './storage/page'
import { serveUpdates } from './updates/page'
import { serveVoice } from './voice/page'

export const sessionOperations = () => {
  const table = new OperationTable<Session>()
  serveAccount(table)
  serveBots(table)
  serveCalls(table)
  serveConnection(table)
  serveEmoji(table)
  serveEvents(table)
  serveFeeds(table)
  serveAttachments(table)
  serveFriends(table)
  serveGifs(table)
  serveInvitations(table)
  serveModeration(table)
  serveLimits(table)
  serveSending(table)
  serveMoving(table)
  serveNotifications(table)
  servePeople(table)
  serveProtection(table)
  serveFinding(table)
  serveStorage(table)
  serveUpdates(table)
  serveVoice(table)
  return table
}
