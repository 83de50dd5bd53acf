/** The page's operations for the account: its recovery words, and moving to another home node. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { isOnThisMachine } from '../../../src/platform/this_machine'
import { wordsOf } from '../../page/recovery_words'
import type { Session } from '../../page/session'
import { moveUnjoined } from '../invitations/direct'

/** When a node can be reached again, finishes what a move of the account left undone because that node was offline. */
export const listenForAccount = (session: Session) =>
  session.onReturned((node) => {
    const { home, homes } = session
    // the former home node may have to open the words before they can be sealed for the new one
    session.account.sealRecoveryWords().catch(() => {})
    const isFormerHomeHere =
      homes.includes(node) && isOnThisMachine(node.copy.address) && !isOnThisMachine(home.copy.address)
    // another device moved the account: only this page can reach the conversations here that nobody could join. While the person
    // is invisible they stay, because the invited people would notice it.
    if (isFormerHomeHere && !session.isInvisible) moveUnjoined(session, node, home)
  })

export const serveAccount = (table: OperationTable<Session>) => {
  table.serve(core.recoveryWords, async (_args, { account }) => wordsOf(await account.entropy()))
  table.serve(core.giveWords, ({ recoveryWords }, { account }) => account.giveWords(recoveryWords))
  table.serve(core.moveAccount, async ({ serverAddress }, session) => {
    const { account } = session
    const next = await session.addNode(serverAddress)
    await next.sync.caughtUp()
    // another device may have moved it there: this one has just learned that
    if (account.view.serverAddress === next.copy.address) return
    const { home } = session
    const isHomeReachable = await home.sync.caughtUp().then(
      // while the home node hasn't answered this device yet, the one before stands for it
      () => home.copy.address === account.view.serverAddress,
      () => false,
    )
    if (isHomeReachable) await moveUnjoined(session, home, next)
    await next.replaceDecisions(home.copy)
    await account.moveTo(next.copy.address, isHomeReachable)
  })
  table.serve(core.confirmRecoveryWords, (_args, { account }) => account.markWordsShown())
}
