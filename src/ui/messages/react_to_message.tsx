/** Adds a reaction to a message, or takes the person's own one back. */
import AddReactionIcon from '@mui/icons-material/AddReactionOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { Point } from '../../toolkit/point'
import { changeMessage, idsOf, type MessageContext } from './message_context'
import { pickReaction } from './quick_reactions'

export const react = (line: core.LineView, context: MessageContext, emoji: string, added: boolean) =>
  changeMessage(context, () => core.react({ ...idsOf(line, context), emoji, added }), tr.reactionFailed)

export const toggleReaction = async (line: core.LineView, context: MessageContext, emoji: string | undefined) => {
  if (emoji === undefined) return
  const mine = line.reactions.some((reaction) => reaction.emoji === emoji && reaction.mine)
  await react(line, context, emoji, !mine)
}

/** `at` returns the point at which the row of reactions opens. */
export const reactAction = (line: core.LineView, context: MessageContext, at: () => Point): Action | false =>
  !line.withdrawn &&
  context.canReact && {
    key: 'react',
    label: tr.reactionAdd,
    icon: <AddReactionIcon />,
    run: async () => toggleReaction(line, context, await pickReaction(at(), context.communityId)),
  }
