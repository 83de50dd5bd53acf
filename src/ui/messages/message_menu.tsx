/** The menu with all actions of a message. On narrow screens it is a sheet that also has the most frequent reactions. */
import type { LineView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { formatDateTime } from '../../l10n/times'
import { showSheet } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { ActionList, showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import { messageActions } from './message_actions'
import type { MessageContext } from './message_context'
import style from './message_menu.module.css'
import { type PickReaction, QuickReactionRow } from './quick_reactions'
import { toggleReaction } from './react_to_message'

/** The chosen action runs after the sheet has closed. */
const showMessageSheet = async (line: LineView, context: MessageContext, at: Point) => {
  // Both forms of the menu pass the actions a function that returns `at`, the point where the menu
  // was asked for.
  const actions = messageActions(line, context, () => at)
  // `close` takes the chosen action as a function and makes it the sheet's result, so nothing runs
  // while the sheet is still up.
  const run = await showSheet<() => unknown>((close) => {
    // `pick` is also called only within the function that is handed to `close`. Whatever it does
    // to get the reaction therefore starts after the sheet has closed, and `toggleReaction` waits
    // for its answer.
    const react = (pick: PickReaction) => close(async () => toggleReaction(line, context, await pick()))
    return (
      <div className={style.sheet}>
        <p className={style.sentAt}>{formatDateTime(line.sentAt)}</p>
        {actions.some(({ key }) => key === 'react') && (
          <QuickReactionRow communityId={context.communityId} onChoose={react} />
        )}
        <ActionList actions={actions.filter(({ key }) => key !== 'react')} choose={({ run }) => close(run)} />
      </div>
    )
  }, tr.messageMore)
  // Without a choice there may be no function to run. The wait makes the returned promise last
  // until the chosen action has finished.
  await run?.()
}

export const showMessageMenu = (line: LineView, context: MessageContext, at: Point) =>
  layout.isNarrow
    ? showMessageSheet(line, context, at)
    : showMenu(
        at,
        messageActions(line, context, () => at),
        formatDateTime(line.sentAt),
      )
