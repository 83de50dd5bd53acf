/** Mentions in messages. Stored texts contain a token with the person's id. People read and write "@" and a name. */
import type { MemberView, MentionView } from '../../core_bridge/core'

export const mentionToken = /<@([a-z0-9]{20,64}|everyone)>/g

export const mentionsEveryone = (text: string) => text.includes('<@everyone>')

/** The text of a mention. People whose name isn't known are shown with the beginning of their id. */
export const mentionText = (id: string, mentions: readonly MentionView[] = []) =>
  `@${id === 'everyone' ? id : (mentions.find(({ userId }) => userId === id)?.name ?? id.slice(0, 8))}`

/** Replaces the mentions in a stored text with names. The result can be shown, but not sent. */
export const nameMentions = (text: string, mentions?: readonly MentionView[]) =>
  text.replace(mentionToken, (_token, id: string) => mentionText(id, mentions))

/** The people mentioned in a text that is being written: their ids, by the label that follows the "@". */
export type MentionIds = Map<string, string>

/**
 * Returns the label of a person in a text that is being written. If two people have the same name, the second one's label gets
 * an invisible character, so that each "@Ann" keeps its person.
 */
export const labelMention = (mentionIds: MentionIds, userId: string, name: string) => {
  let label = name
  while (label === '' || (mentionIds.get(label) ?? userId) !== userId) label += '\u200b'
  mentionIds.set(label, userId)
  return label
}

/**
 * The other members whose full name follows an "@", though it wasn't chosen from the suggestions: it was typed, or it is in a
 * draft from before a restart. Names that several members have are left out.
 */
export const namedMembers = (
  text: string,
  members: readonly Pick<MemberView, 'userId' | 'name' | 'isSelf'>[],
): MentionIds => {
  const named: MentionIds = new Map()
  if (!text.includes('@')) return named
  const ambiguous = new Set<string>()
  for (const { userId, name, isSelf } of members) {
    if (isSelf || name === '' || !isNamed(text, name)) continue
    if (named.has(name)) ambiguous.add(name)
    named.set(name, userId)
  }
  for (const name of ambiguous) named.delete(name)
  return named
}

/** Whether the name follows an "@" as a word of its own: neither "ada@bob.example" nor "@Bobby" names Bob. */
const isNamed = (text: string, name: string) => {
  const wordCharacter = /[\p{L}\p{N}_]/u
  for (let at = text.indexOf(`@${name}`); at >= 0; at = text.indexOf(`@${name}`, at + 1)) {
    const after = at + 1 + name.length
    if (!wordCharacter.test(text[at - 1] ?? '') && !wordCharacter.test(text[after] ?? '')) return true
  }
  return false
}

/** Turns a stored text into one that can be edited. `encodeMentions` with the same `mentionIds` turns it back. */
export const decodeMentions = (text: string, mentions: readonly MentionView[], mentionIds: MentionIds) => {
  const names = new Map(mentions.map(({ userId, name }) => [userId, name]))
  return text.replace(mentionToken, (_token, id: string) =>
    id === 'everyone' ? '@everyone' : `@${labelMention(mentionIds, id, names.get(id) ?? id)}`,
  )
}

const codeOrLink = '```[^]*?```|`[^`]+`|https?://[^\\s<>"]+'

/**
 * The text to send: each "@" with a label from `mentionIds` becomes that person's token, except in code and links. Longer labels
 * are tried first, so that "@Anna" doesn't mention Ann.
 */
export const encodeMentions = (text: string, mentionIds: MentionIds, everyoneAllowed: boolean) => {
  const patterns = [...mentionIds.keys()]
    .sort((a, b) => b.length - a.length)
    .map((label) => `@${label.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')}`)
  if (everyoneAllowed) patterns.push('(?<![\\w<])@everyone\\b')
  if (patterns.length === 0) return text
  return text.replace(new RegExp([codeOrLink, ...patterns].join('|'), 'g'), (found) =>
    found.startsWith('@') ? `<@${mentionIds.get(found.slice(1)) ?? 'everyone'}>` : found,
  )
}
