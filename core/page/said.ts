/** What was written in a channel, opened: the form in which the page holds and stores it. */
import { bool, bytes, decode, text, u64, type Value } from '../../src/core_bridge/wire'
import { field, growing } from '../growing'
import type { NewRow } from '../node_operations'
import type { Community } from '../rights'
import { Content, message, reaction, reply, textContent, vote } from '../rows'
import type { Sealing } from './sealing'

const noContent = textContent('')

export const Said = growing({
  id: field(text, ''),
  born: field(u64, 0),
  authorId: field(text, ''),
  /** The first key it was sealed with, which all that belongs to it is sealed with too; empty in an open channel. */
  key: field(text, ''),
  sentAt: field(u64, 0),
  editedAt: field(u64, 0),
  withdrawn: field(bool, false),
  threadId: field(text, ''),
  content: field(Content, noContent),
})
export type Said = Value<typeof Said>

/** A reaction, or a vote: it has choices instead of an emoji. Both share the birth of their message. */
export const Reacted = growing({
  id: field(text, ''),
  born: field(u64, 0),
  authorId: field(text, ''),
  sentAt: field(u64, 0),
  emoji: field(text, ''),
  choices: field<Uint8Array>(bytes, new Uint8Array()),
})
export type Reacted = Value<typeof Reacted>

const utf8 = new TextDecoder()

export const isAnswer = (kind: number) => kind === reaction.number || kind === vote.number

/** Opens the rows of a channel's history. What this device can't open is left out, as if it weren't there. */
export const openSaid = async (
  sealing: Sealing,
  community: Community,
  channelId: string,
  { kind, id, born, value }: NewRow,
) => {
  if (!value || (kind !== message.number && kind !== reply.number)) return undefined
  const { authorId, device, keys, box, signature, sentAt, editedAt, withdrawn, threadId } = decode(message.codec, value)
  const place = { community, channelId, id, belongsTo: threadId }
  const opened = withdrawn ? undefined : await sealing.open(place, authorId, device, { keys, box, signature })
  if (!withdrawn && !opened) return undefined
  const content = opened ? decode(Content, opened) : noContent
  return { id, born, authorId, key: keys[0] ?? '', sentAt, editedAt, withdrawn, threadId, content } satisfies Said
}

export const openReacted = async (
  sealing: Sealing,
  community: Community,
  channelId: string,
  { kind, id, born, value }: NewRow,
) => {
  if (!value || !isAnswer(kind)) return undefined
  const { authorId, device, keys, box, signature, messageId, sentAt } = decode(reaction.codec, value)
  const place = { community, channelId, id, belongsTo: messageId }
  const opened = await sealing.open(place, authorId, device, { keys, box, signature })
  if (!opened) return undefined
  const isVote = kind === vote.number
  const said = isVote ? { emoji: '', choices: opened } : { emoji: utf8.decode(opened), choices: new Uint8Array() }
  return { id, born, authorId, sentAt, ...said } satisfies Reacted
}
