/** Messages, reactions and votes after they were opened: the form in which the page keeps and stores them. */
import { bool, bytes, decode, optional, text, u32, u64, type Value } from '../../src/core_bridge/wire'
import type { NewRow } from '../protocol/node_operations'
import type { Poll } from './attached'
import type { Community } from './community'
import { field, growing } from './growing'
import { digest, joined, sameBytes } from './keys'
import { Author, Content, longestText, message, noContent, reaction, reply, vote } from './rows'
import { locked, type Sealing } from './sealing'
import { minuteMs } from './times'

export const Said = growing({
  id: field(1, text),
  born: field(2, u64),
  authorId: field(3, text),
  /** The key with which the message was first sealed; what belongs to it is sealed with it too. Empty in an open channel. */
  key: field(4, text),
  sentAt: field(5, u64),
  editedAt: field(6, u64),
  withdrawn: field(7, bool),
  threadId: field(8, text),
  content: field(9, Content, noContent),
  edition: field(10, u32),
  /** This device can't open the message's key, so only the fact that something was written is known. */
  unreadable: field(11, bool),
  /** It was copied from an announcement channel of another community. */
  isCopied: field(12, bool),
  author: field(13, optional(Author)),
  /** A digest of the poll. Votes contain it, so that they count only for the poll as it was then. */
  pollMark: field(14, bytes),
})
export type Said = Value<typeof Said>

/** A reaction, or a vote, which has choices instead of an emoji. Both have the birth of their message. */
export const Reacted = growing({
  id: field(1, text),
  born: field(2, u64),
  authorId: field(3, text),
  sentAt: field(4, u64),
  emoji: field(5, text),
  choices: field(6, bytes),
  messageId: field(7, text),
  edition: field(8, u32),
  /** `Said.pollMark` of the poll at the time of the vote; empty in votes of earlier versions. */
  pollMark: field(9, bytes),
})
export type Reacted = Value<typeof Reacted>

const utf8 = new TextDecoder()

/**
 * All reactions have the same length, and so have all votes. Otherwise a node could guess the emoji or the number of choices.
 */
const reactionLength = 64
const voteLength = 16
const noChoice = 255
const noMark = new Uint8Array()

export const reactionContent = (emoji: string) => {
  const content = new Uint8Array(reactionLength)
  new TextEncoder().encodeInto(emoji, content)
  return content
}

export const emojiIn = (content: Uint8Array) => utf8.decode(content).replace(/\0+$/, '')

export const voteContent = (choices: Iterable<number>, pollMark: Uint8Array) => {
  const content = new Uint8Array(voteLength).fill(noChoice)
  content.set([...choices].slice(0, voteLength))
  return joined(content, pollMark)
}

/** A digest of the poll, in bytes from 128 on. Earlier versions read these as choices that don't exist, and ignore them. */
const markOf = async ({ question, options, multiple }: Poll) => {
  const hash = await digest(joined(new TextEncoder().encode(JSON.stringify([question, options, multiple]))))
  return hash.map((byte) => 128 + (byte & 63))
}

/** Whether a vote was given for the poll as it is now. If its author changes the poll, earlier votes don't count any more. */
export const isVoteFor = ({ pollMark }: Said, vote: Reacted) =>
  pollMark.length === 0 || vote.pollMark.length === 0 || sameBytes(pollMark, vote.pollMark)

/** One emoji, or the name of one of the community's own. */
const emojiForm = /^(\p{RGI_Emoji}|\p{Extended_Pictographic}\uFE0F?|:[A-Za-z0-9_]{2,32}:)$/v

export const isEmoji = (text: string) => emojiForm.test(text)

/** Cuts question and options, so that together they are as long as one text at most. Pages that send a poll have this limit. */
const readPoll = (poll: Poll | undefined) => {
  let charactersLeft = longestText
  const cut = (written: string) => {
    const short = written.slice(0, charactersLeft)
    charactersLeft -= short.length
    return short
  }
  return poll && { ...poll, question: cut(poll.question), options: poll.options.map(cut) }
}

/** Decodes and cuts a message's content. Nodes can't check what is sealed, so an altered page may have written anything. */
const readContent = (opened: Uint8Array): Content | undefined => {
  try {
    const content = decode(Content, opened)
    return { ...content, text: content.text.slice(0, longestText), poll: readPoll(content.poll) }
  } catch {
    return undefined
  }
}

export const isReactionOrVote = (kind: number) => kind === reaction.number || kind === vote.number

/** The first edition of what is written at this time, in seconds. Earlier versions began with 0. */
export const editionAt = (time: number) => Math.floor(time / 1000)
const firstTimedEdition = editionAt(Date.UTC(2020))

/** How far the author's time and the node's may differ: clocks differ, and sending takes a moment. */
export const longestOnItsWayMs = 10 * minuteMs

/**
 * Whether something was written just now, by the author's signed edition. True for earlier versions, which don't name the time.
 */
export const isWrittenNow = (edition: number, now: number) =>
  edition <= firstTimedEdition || Math.abs(now - edition * 1000) <= longestOnItsWayMs

/**
 * When something was said. If the node's time is far from the signed one, the latter counts. Otherwise a node could show old
 * messages as new, or late ones as written in time.
 */
const whenSaid = (sentAt: number, edition: number) => {
  const writtenAt = edition * 1000
  return edition > firstTimedEdition && Math.abs(sentAt - writtenAt) > longestOnItsWayMs ? writtenAt : sentAt
}

/** Opens a message or reply. Undefined if it can't be opened or read: then it is left out, as if it weren't there. */
export const openSaid = async (
  sealing: Sealing,
  community: Community,
  channelId: string,
  { kind, id, born, value }: NewRow,
) => {
  if (!value || (kind !== message.number && kind !== reply.number)) return undefined
  const row = decode(message.codec, value)
  const { authorId, device, keys, box, signature, edition, sentAt, editedAt, withdrawn, threadId, origin, author } = row
  const identity = { community, channelId, kind, id, belongsTo: threadId, edition }
  const sealed = { keys, box, signature }
  const open = () =>
    origin
      ? sealing.openCopy(identity, origin, authorId, device, sealed)
      : sealing.open(identity, authorId, device, sealed)
  // not checked for a copied announcement: its device may have been removed after writing it and before it was copied
  const isTheirs = withdrawn || origin || community.speaksFor(authorId, device, born)
  const opened = withdrawn || !isTheirs ? undefined : await open()
  const unreadable = opened === locked
  const content = withdrawn || unreadable ? noContent : opened && readContent(opened)
  if (!content) return undefined
  const said: Said = {
    id,
    born,
    authorId,
    key: keys[0] ?? '',
    sentAt: whenSaid(sentAt, edition),
    editedAt,
    withdrawn,
    threadId,
    content,
    edition,
    unreadable,
    isCopied: origin !== undefined,
    author,
    pollMark: content.poll ? await markOf(content.poll) : noMark,
  }
  return { ...said, byRemovedDevice: !community.speaksFor(authorId, device) }
}

export const openReacted = async (
  sealing: Sealing,
  community: Community,
  channelId: string,
  { kind, id, born, value }: NewRow,
) => {
  if (!value || !isReactionOrVote(kind)) return undefined
  const row = decode(reaction.codec, value)
  const { authorId, device, keys, box, signature, messageId, sentAt, edition } = row
  if (!community.speaksFor(authorId, device, born)) return undefined
  const identity = { community, channelId, kind, id, belongsTo: messageId, edition }
  const opened = await sealing.open(identity, authorId, device, { keys, box, signature })
  if (!opened || opened === locked) return undefined
  const byRemovedDevice = !community.speaksFor(authorId, device)
  const answer = { id, born, authorId, sentAt, messageId, edition, byRemovedDevice }
  if (kind === vote.number) {
    const choices = opened.subarray(0, voteLength).filter((choice) => choice !== noChoice)
    return { ...answer, emoji: '', choices, pollMark: opened.slice(voteLength) }
  }
  const emoji = emojiIn(opened)
  return isEmoji(emoji) ? { ...answer, emoji, choices: new Uint8Array(), pollMark: noMark } : undefined
}
