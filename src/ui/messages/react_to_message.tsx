/** Adds a reaction to a message, or takes the person's own one back. The message shows it before the node has it. */
import AddReactionIcon from '@mui/icons-material/AddReactionOutlined'
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { PendingChoice } from '../../toolkit/pending_choice'
import type { Point } from '../../toolkit/point'
import { idsOf, type MessageContext } from './message_context'
import { messageKey } from './message_ids'
import { pickReaction } from './quick_reactions'

/** The reactions that the node hasn't confirmed yet, by message and emoji: true for an added one, false for a removed one. */
const unconfirmed = observable.map<string, ReadonlyMap<string, PendingChoice<boolean>>>({}, { deep: false })

export const react = async (line: core.LineView, context: MessageContext, emoji: string, added: boolean) => {
  const message = idsOf(line, context)
  const key = messageKey(message)
  const choice = unconfirmed.get(key)?.get(emoji) ?? new PendingChoice<boolean>()
  unconfirmed.set(key, new Map(unconfirmed.get(key)).set(emoji, choice))
  const send = async (added: boolean) => {
    await core.react({ ...message, emoji, added })
    await context.refresh()
  }
  await choice.choose(added, send, tr.reactionFailed)
  // an earlier call is still sending this reaction. It removes it from the list when it is done.
  if (choice.wanted !== undefined) return
  const others = [...(unconfirmed.get(key) ?? [])].filter(([, other]) => other !== choice)
  if (others.length > 0) unconfirmed.set(key, new Map(others))
  else unconfirmed.delete(key)
}

/** The reactions to a message, with the person's own that the node hasn't confirmed yet. */
export const reactionsTo = (line: core.LineView, context: MessageContext): readonly core.ReactionView[] => {
  const reactions = [...line.reactions]
  for (const [emoji, { wanted }] of unconfirmed.get(messageKey(idsOf(line, context))) ?? []) {
    const index = reactions.findIndex((reaction) => reaction.emoji === emoji)
    const reaction = reactions[index] ?? { emoji, count: 0, mine: false, personNames: [], personIds: [] }
    if (wanted === undefined || wanted === reaction.mine) continue
    const changed = { ...reaction, mine: wanted, count: reaction.count + (wanted ? 1 : -1) }
    reactions.splice(index < 0 ? reactions.length : index, 1, ...(changed.count > 0 ? [changed] : []))
  }
  return reactions
}

export const toggleReaction = async (line: core.LineView, context: MessageContext, emoji: string | undefined) => {
  if (emoji === undefined) return
  const mine = reactionsTo(line, context).some((reaction) => reaction.emoji === emoji && reaction.mine)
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
