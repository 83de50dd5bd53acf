/** Leaves a poker table. If the person has chips in the pot, a question first tells them that these stay there. */
import { tr } from '../../../l10n/locales'
import { confirm } from '../../parts/confirmation'
import type { PokerTableState } from './poker_table_state'

export const leavePoker = async ({ hasStake, actions }: PokerTableState) => {
  const question = { title: tr.tableLeave, explanation: tr.pokerLeaveExplain, yes: tr.tableLeave, danger: true }
  if (!hasStake || (await confirm(question))) await actions.leave()
}
