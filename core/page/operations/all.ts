/** Everything that the page serves for an open account. */
import * as core from '../../../src/core_bridge/core'
import { OperationTable } from '../../../src/core_bridge/serve'
import { wordsOf } from '../recovery_words'
import type { Session } from '../session'
import { serveAttachments } from './attachments'
import { serveConnection } from './connection'
import { serveEmoji } from './emoji'
import { serveFeeds } from './feeds'
import { serveFinding } from './finding'
import { serveGifs } from './gifs'
import { serveInvitations } from './invitations'
import { serveLimits } from './limits'
import { serveModeration } from './moderation'
import { serveMoving } from './moving'
import { servePeople } from './people'
import { serveQuiet } from './quiet'
import { serveSending } from './sending'
import { serveStorage } from './storage'

export const sessionOperations = () => {
  const table = new OperationTable<Session>()
  table.serve(core.recoveryWords, (_args, { account }) => wordsOf(account.entropy))
  table.serve(core.confirmRecoveryWords, (_args, { account }) => account.markWordsShown())
  serveConnection(table)
  serveInvitations(table)
  serveFeeds(table)
  serveSending(table)
  serveAttachments(table)
  serveEmoji(table)
  serveGifs(table)
  serveStorage(table)
  serveFinding(table)
  serveModeration(table)
  serveMoving(table)
  servePeople(table)
  serveLimits(table)
  serveQuiet(table)
  return table
}
