/** The page's operations for the account: its recovery words, and moving to another home node. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { isOnThisMachine } from '../../../src/platform/this_machine'
import { wordsOf } from '../../page/recovery_words'
import type { Session } from '../../page/session'
import { moveUnjoined } from '../invitations/direct'

/**
 * When a node can be reached again, finishes what a move of the account left undone. Sealing the recovery words may need the
 * former home node. And if another device moved the account away from a home node on this computer, only this page can fetch
 * the conversations there that nobody could join.
 */
export const listenForAccount = (session: Session) =>
  session.onReturned((node) => {
    const { home, homes } = session
    session.account.sealRecoveryWords().catch(() => {})
    const wasHomeHere =
      homes.includes(node) && isOnThisMachine(node.copy.address) && !isOnThisMachine(home.copy.address)
    // the invited people would see that an invisible person is there
    if (wasHomeHere && !session.isInvisible) moveUnjoined(session, node, home)
  })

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
    if (isHomeThere) await moveUnjoined(session, home, next)
    await session.account.moveTo(next.copy.address, isHomeThere)
  })
  table.serve(core.confirmRecoveryWords, (_args, { account }) => account.markWordsShown())
}
