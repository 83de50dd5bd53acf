/** The open account's recovery words. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { wordsOf } from '../../page/recovery_words'
import type { Session } from '../../page/session'

export const serveAccount = (table: OperationTable<Session>) => {
  table.serve(core.recoveryWords, (_args, { account }) => wordsOf(account.entropy))
  table.serve(core.confirmRecoveryWords, (_args, { account }) => account.markWordsShown())
}
