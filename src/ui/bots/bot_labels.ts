/** The names of blocks, fields, conditions and test events in the person's language. */
import type { L } from '../../l10n/gen/l'
import type { ConditionKind } from './flow_document'

/** A block that only a newer core knows has no name here, and is called "stop". */
export const blockLabel = (l: L, kind: string) => {
  const labels: Readonly<Record<string, string>> = {
    when_message: l.botBlockWhenMessage,
    when_command: l.botBlockWhenCommand,
    when_join: l.botBlockWhenJoin,
    when_leave: l.botBlockWhenLeave,
    when_reaction: l.botBlockWhenReaction,
    when_button: l.botBlockWhenButton,
    when_time: l.botBlockEveryDayAt,
    when_every: l.botBlockEveryFewMinutes,
    when_event_starts: l.botBlockWhenEventStarts,
    if: l.botBlockIf,
    else: l.botBlockOtherwise,
    send: l.botBlockSend,
    reply: l.botBlockReply,
    react: l.botBlockReact,
    dm: l.botBlockDirectMessage,
    add_role: l.botBlockGiveRole,
    remove_role: l.botBlockTakeRole,
    timeout: l.botBlockTimeout,
    delete_message: l.botBlockDeleteMessage,
    set: l.botBlockSetValue,
    add: l.botBlockAddToValue,
    clear: l.botBlockClearValue,
    pick: l.botBlockPick,
    poll: l.botBlockPoll,
    remind: l.botBlockRemind,
    wait: l.botBlockWait,
    stop: l.botBlockStop,
  }
  return labels[kind] ?? l.botBlockStop
}

export const conditionLabels = (l: L): Readonly<Record<ConditionKind, string>> => ({
  text_contains: l.botCondContains,
  text_matches: l.botCondMatchesPattern,
  text_has_link: l.botCondHasLink,
  has_role: l.botCondHasRole,
  joined_within: l.botCondJoinedRecently,
  channel_is: l.botCondInChannel,
  compare: l.botCondCompare,
  chance: l.botCondChance,
})

/** `kind` is the kind of the field's block. For a condition's field it doesn't matter. */
export const fieldLabel = (l: L, field: string, kind: string) => {
  const labels: Readonly<Record<string, string>> = {
    channel: l.webhookChannelLabel,
    emoji: l.botFieldEmoji,
    removed: l.botFieldRemoved,
    name: l.botFieldCommandName,
    description: l.botFieldDescription,
    args: l.botFieldArgs,
    id: l.botFieldButtonId,
    hour: l.botFieldHour,
    minute: l.botFieldMinute,
    minutes: kind === 'when_every' ? l.botFieldMinutes : l.botFieldSpanMinutes,
    text: l.botEditorTabText,
    buttons: l.botFieldButtons,
    role: l.botFieldRole,
    scope: l.botFieldScope,
    key: l.botFieldValueName,
    value: l.botFieldValue,
    amount: l.botFieldAmount,
    question: l.botFieldQuestion,
    options: l.botFieldAnswers,
    seconds: l.botFieldSeconds,
    pattern: l.botFieldPattern,
    days: l.botFieldDays,
    op: l.botFieldCompared,
    percent: l.botFieldPercent,
  }
  return labels[field] ?? field
}

export const testEvents = (l: L) =>
  [
    ['message', l.botTestEventMessage],
    ['join', l.botTestEventJoin],
    ['leave', l.botTestEventLeave],
    ['reaction', l.botTestEventReaction],
    ['button', l.botTestEventButton],
    ['time', l.botTestEventTimeOfDay],
    ['every', l.botTestEventTimer],
  ] as const
