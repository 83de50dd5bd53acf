/** The page's operations for the account: its recovery words, and moving to another home node. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { wordsOf } from '../../page/recovery_words'
import type { Session } from '../../page/session'
import { moveUnjoined } from '../invitations/direct'

/**
 * Seals the recovery words if that wasn't possible earlier, because a node was away. After a move, the former home node may be
 * needed for it.
 */
export const listenForAccount = (session: Session) =>
  session.onReturned(() => session.account.sealRecoveryWords().catch(() => {}))

export const serveAccount = (table: OperationTable<Session>) => {
  table.serve(core.recoveryWords, async (_args, { account }) => wordsOf(await account.entropy()))
  table.serve(core.giveWords, ({ recoveryWords }, { account }) => account.giveWords(recoveryWords))
  table.serve(core.moveAccount, async ({ serverAddress }, session) => {
    const { home } = session
    const next = await session.addNode(serverAddress)
    if (next === home) return
    const isHomeThere = await home.sync.caughtUp().then(
      () => true,
      () => false,
    )
    if (isHomeThere) await moveUnjoined(session, next)
    await session.account.moveTo(next.copy.address, isHomeThere)
  })
  table.serve(core.confirmRecoveryWords, (_args, { account }) => account.markWordsShown())
}
