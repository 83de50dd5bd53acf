/** Everything that the page serves for an open account. */
import * as core from '../../src/core_bridge/core'
import { OperationTable } from '../../src/core_bridge/serve'
import { wordsOf } from '../page/recovery_words'
import type { Session } from '../page/session'
import { serveConnection } from './connection/page'
import { serveEmoji } from './emoji/page'
import { serveFeeds } from './feeds/page'
import { serveAttachments } from './files/page'
import { serveGifs } from './gifs/page'
import { serveInvitations } from './invitations/page'
import { serveModeration } from './members/page'
import { serveLimits } from './messages/limits'
import { serveSending } from './messages/page'
import { serveMoving } from './moving/page'
import { servePeople } from './people/page'
import { serveQuiet } from './quiet'
import { serveFinding } from './search/page'
import { serveStorage } from './storage/page'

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
