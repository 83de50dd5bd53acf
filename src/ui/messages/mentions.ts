/**
 * Mentions in messages. Stored texts name a person by a token with their id; people read, and write, "@" and a name.
 */
import type { MemberView, MentionView } from '../../core_bridge/core'

export const mentionToken = /<@([a-z0-9]{20,64}|everyone)>/g

export const mentionsEveryone = (text: string) => text.includes('<@everyone>')

/** What a mention shows. Somebody unknown is told apart from others by the beginning of their id. */
export const mentionText = (id: string, mentions: readonly MentionView[] = []) =>
  `@${id === 'everyone' ? id : (mentions.findLast(({ userId }) => userId === id)?.name ?? id.slice(0, 8))}`

/** A stored text with names in place of its mentions, to be read but not sent again. */
export const nameMentions = (text: string, mentions?: readonly MentionView[]) =>
  text.replace(mentionToken, (_token, id: string) => mentionText(id, mentions))

/** The people mentioned in a text that is being written: ids by the label that stands for them behind an "@". */
export type MentionIds = Map<string, string>

/**
 * Gives a person the label they have in a written text. Of two people with one name the second gets an invisible
 * character more, so that each "@Ann" means whom it was meant for.
 */
export const labelMention = (mentionIds: MentionIds, userId: string, name: string) => {
  let label = name
  while (label === '' || (mentionIds.get(label) ?? userId) !== userId) label += '\u200b'
  mentionIds.set(label, userId)
  return label
}

/**
 * Members whose whole name stands behind an "@" without having been picked: typed by hand, or in a draft of an earlier
 * start. A name that several have means nobody.
 */
export const namedMembers = (
  text: string,
  members: readonly Pick<MemberView, 'userId' | 'name' | 'isSelf'>[],
): MentionIds => {
  const named: MentionIds = new Map()
  if (!text.includes('@')) return named
  const several = new Set<string>()
  for (const { userId, name, isSelf } of members) {
    if (isSelf || name === '' || !isNamed(text, name)) continue
    if (named.has(name)) several.add(name)
    named.set(name, userId)
  }
  for (const name of several) named.delete(name)
  return named
}

/** Behind the "@" the name is a word of its own: "ada@bob.example" and "@Bobby" don't name Bob. */
const isNamed = (text: string, name: string) => {
  for (let at = text.indexOf(`@${name}`); at >= 0; at = text.indexOf(`@${name}`, at + 1)) {
    const isWord = /[\p{L}\p{N}_]/u
    if (!isWord.test(text[at - 1] ?? '') && !isWord.test(text[at + 1 + name.length] ?? '')) return true
  }
  return false
}

/** Opens a stored text for writing; `encodeMentions` with the same `mentionIds` turns it back. */
export const decodeMentions = (text: string, mentions: readonly MentionView[], mentionIds: MentionIds) => {
  const names = new Map(mentions.map(({ userId, name }) => [userId, name]))
  return text.replace(mentionToken, (_token, id: string) =>
    id === 'everyone' ? '@everyone' : `@${labelMention(mentionIds, id, names.get(id) ?? id)}`,
  )
}

/** Code and links stay as they were written. */
const untouched = '```[^]*?```|`[^`]+`|https?://[^\\s<>"]+'

/** The text to send: every "@" with a known label becomes that person's token, whatever follows it, longest label first. */
export const encodeMentions = (text: string, mentionIds: MentionIds, everyoneAllowed: boolean) => {
  const shown = [...mentionIds.keys()]
    .sort((a, b) => b.length - a.length)
    .map((label) => `@${label.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')}`)
  if (everyoneAllowed) shown.push('(?<![\\w<])@everyone\\b')
  if (shown.length === 0) return text
  return text.replace(new RegExp([untouched, ...shown].join('|'), 'g'), (found) =>
    found.startsWith('@') ? `<@${mentionIds.get(found.slice(1)) ?? 'everyone'}>` : found,
  )
}
