/** All actions of a message: as a menu, and as a sheet on narrow screens, where reactions are one press away. */
import type { LineView } from '../../core_bridge/core'
import { formatDateTime } from '../../l10n/times'
import type { Action } from '../../toolkit/actions'
import { showSheet } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { ActionList, showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import { type MessagePlace, messageActions, toggleReaction } from './message_actions'
import style from './message_menu.module.css'
import { finishReaction, QuickReactionRow } from './quick_reactions'

interface MessageSheetProps {
  readonly sentAt: string
  readonly actions: readonly Action[]
  /** Absent where the person may not react. */
  readonly onReact?: (choice: string) => void
  readonly choose: (action: Action) => void
}

const MessageSheet = ({ sentAt, actions, onReact, choose }: MessageSheetProps) => (
  <div className={style.sheet}>
    <p className={style.sentAt}>{sentAt}</p>
    {onReact && <QuickReactionRow onPick={onReact} />}
    <ActionList actions={actions} choose={choose} />
  </div>
)

export const showMessageMenu = async (line: LineView, place: MessagePlace, at: Point) => {
  const sentAt = formatDateTime(line.sentAt)
  const actions = messageActions(line, place, () => at)
  if (!layout.isNarrow) {
    await showMenu(at, actions, sentAt)
    return
  }
  const canReact = actions.some(({ key }) => key === 'react')
  const answer = await showSheet<Action | string>((close) => (
    <MessageSheet
      sentAt={sentAt}
      actions={actions.filter(({ key }) => key !== 'react')}
      onReact={canReact ? close : undefined}
      choose={close}
    />
  ))
  if (typeof answer === 'string') await toggleReaction(line, place, await finishReaction(answer, place.communityId))
  else answer?.run()
}
