/** Completes what is being typed in front of the cursor: a name behind an "@", an emoji behind a ":", a bot's command. */
import type { CommandView, EmojiItemView, MemberView } from '../../core_bridge/core'
import { labelMention, type MentionIds } from '../messages/mentions'

/** A field's text and where its cursor stands. */
export interface Typed {
  readonly text: string
  readonly cursor: number
}

export interface Query {
  readonly query: string
  /** Where its "@" or ":" stands. */
  readonly start: number
}

interface MentionSuggestion {
  /** Absent for everyone. */
  readonly userId?: string
  readonly label: string
}

/** What can take the place of a query. */
export type Suggestion = MentionSuggestion | EmojiItemView | CommandView

export const isEmoji = (suggestion: Suggestion): suggestion is EmojiItemView => 'kind' in suggestion
export const isCommand = (suggestion: Suggestion): suggestion is CommandView => 'botName' in suggestion

const mostSuggestions = 8

export const mentionQueryAt = ({ text, cursor }: Typed): Query | undefined => {
  const [, , query] = /(^|\s)@([^\s@]{0,32})$/.exec(text.slice(0, cursor)) ?? []
  return query === undefined ? undefined : { query, start: cursor - query.length - 1 }
}

/** Names that begin with the query come first. */
export const mentionSuggestions = (
  query: string,
  members: readonly Pick<MemberView, 'userId' | 'name' | 'isSelf'>[],
  everyoneAllowed: boolean,
): readonly MentionSuggestion[] => {
  const wanted = query.toLowerCase()
  const begins = ({ label }: MentionSuggestion) => label.toLowerCase().startsWith(wanted)
  const people = members
    .filter(({ isSelf, name }) => !isSelf && name.toLowerCase().includes(wanted))
    .map(({ userId, name }) => ({ userId, label: name }))
  const everyone = { label: 'everyone' }
  return [
    ...(everyoneAllowed && begins(everyone) ? [everyone] : []),
    ...people.filter(begins),
    ...people.filter((person) => !begins(person)),
  ].slice(0, mostSuggestions)
}

export const emojiQueryAt = ({ text, cursor }: Typed): Query | undefined => {
  const [, , query] = /(^|\s):([A-Za-z0-9_]{2,32})$/.exec(text.slice(0, cursor)) ?? []
  return query === undefined ? undefined : { query, start: cursor - query.length - 1 }
}

/** Of emoji in the order of their names, those whose name begins with the query come first. */
export const emojiSuggestions = (query: string, emoji: readonly EmojiItemView[]): readonly EmojiItemView[] => {
  const wanted = query.toLowerCase()
  const found = emoji.filter(({ name }) => name.toLowerCase().includes(wanted))
  const begins = ({ name }: EmojiItemView) => name.toLowerCase().startsWith(wanted)
  return [...found.filter(begins), ...found.filter((item) => !begins(item))].slice(0, mostSuggestions)
}

/** Nothing but the beginning of a command stands in the field. */
export const commandQueryAt = ({ text, cursor }: Typed): Query | undefined =>
  /^\/\S*$/.test(text) && cursor === text.length ? { query: text.slice(1), start: 0 } : undefined

export const commandSuggestions = (query: string, commands: readonly CommandView[]): readonly CommandView[] =>
  commands.filter(({ name }) => name.startsWith(query.toLowerCase())).slice(0, mostSuggestions)

const complete = ({ text, cursor }: Typed, start: number, word: string): Typed => ({
  text: `${text.slice(0, start)}${word} ${text.slice(cursor)}`,
  cursor: start + word.length + 1,
})

/** Puts a chosen name in place of its query, and the person into `mentionIds`. */
export const insertMention = (
  typed: Typed,
  start: number,
  { userId, label }: MentionSuggestion,
  mentionIds: MentionIds,
) => complete(typed, start, `@${userId === undefined ? label : labelMention(mentionIds, userId, label)}`)

export const insertSuggestion = (typed: Typed, start: number, suggestion: Suggestion, mentionIds: MentionIds) => {
  if (isEmoji(suggestion)) return complete(typed, start, `:${suggestion.name}:`)
  if (isCommand(suggestion)) return complete(typed, start, `/${suggestion.name}`)
  return insertMention(typed, start, suggestion, mentionIds)
}
