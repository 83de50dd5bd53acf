/** Suggestions for what is typed before the cursor: names for "@", emoji for ":", commands of bots for "/". */
import type { CommandView, EmojiItemView, MemberView } from '../../core_bridge/core'
import { labelMention, type MentionIds } from '../messages/mentions'

/** A field's text, and the position of its cursor. */
export interface Typed {
  readonly text: string
  readonly cursor: number
}

export interface Query {
  readonly query: string
  /** The position of its "@", ":" or "/". */
  readonly start: number
}

interface MentionSuggestion {
  /** Undefined for everyone. */
  readonly userId?: string
  readonly label: string
}

/** What can replace a query. */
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

/** Emoji are suggested from the second character on: their names have 2 to 32. */
export const emojiQueryAt = ({ text, cursor }: Typed): Query | undefined => {
  const [, , query] = /(^|\s):([A-Za-z0-9_]{2,32})$/.exec(text.slice(0, cursor)) ?? []
  return query === undefined ? undefined : { query, start: cursor - query.length - 1 }
}

/** Keeps the order, except that emoji whose name begins with the query come first. */
export const emojiSuggestions = (query: string, emoji: readonly EmojiItemView[]): readonly EmojiItemView[] => {
  const wanted = query.toLowerCase()
  const found = emoji.filter(({ name }) => name.toLowerCase().includes(wanted))
  const begins = ({ name }: EmojiItemView) => name.toLowerCase().startsWith(wanted)
  return [...found.filter(begins), ...found.filter((item) => !begins(item))].slice(0, mostSuggestions)
}

/** Commands are only suggested if there is nothing else in the field. */
export const commandQueryAt = ({ text, cursor }: Typed): Query | undefined =>
  /^\/\S*$/.test(text) && cursor === text.length ? { query: text.slice(1), start: 0 } : undefined

export const commandSuggestions = (query: string, commands: readonly CommandView[]): readonly CommandView[] =>
  commands.filter(({ name }) => name.startsWith(query.toLowerCase())).slice(0, mostSuggestions)

const complete = ({ text, cursor }: Typed, start: number, word: string): Typed => ({
  text: `${text.slice(0, start)}${word} ${text.slice(cursor)}`,
  cursor: start + word.length + 1,
})

/** Replaces a query with the chosen name, and notes in `mentionIds` whom it means. */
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
