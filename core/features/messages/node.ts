/** What people write: messages, replies in threads, reactions, and what becomes of them. */
import * as core from '../../../src/core_bridge/core'
import { decode } from '../../../src/core_bridge/wire'
import { isAttaching } from '../../model/attached'
import { ChannelRight, isInTimeout, managesMessages, mayInChannel, mayPin, presentRights } from '../../model/community'
import { isId } from '../../model/ids'
import {
  Content,
  channel,
  channelScope,
  longestText,
  message,
  pin,
  Reaction,
  reaction,
  reply,
  vote,
  voteId,
} from '../../model/rows'
import { ChannelKeys } from '../../node/channel_keys'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import { durationText, minuteMs, SlowMode } from '../../node/rates'
import { demand, noChannel, ownCommunity, refuse } from '../../node/rules'
import { takeBack, type Writing, write } from '../../protocol/node_operations'

const largestBox = 64 * 1024
/** An emoji, or what somebody voted for. */
const largestAnswer = 1024
const mostPins = 50
const mostReactions = 20
/** Five files, a picture, and that of a link. */
const mostFiles = 7
/** Nobody writes more, also who was without the node for a while. */
const writingsAMinute = 120

const readOpen = (box: Uint8Array) => {
  try {
    return decode(Content, box)
  } catch {
    return refuse('bad open message')
  }
}

export const serveWriting = (node: HomeNode) => {
  const { rows, communities, changes, files, news } = node
  const keys = new ChannelKeys(rows)
  const slowMode = new SlowMode()

  /** A channel that the person sees. */
  const seenChannel = (communityId: string, channelId: string, who: SignedIn) => {
    const community = ownCommunity(communities, communityId, who)
    const place = community.get(channel, channelId)
    if (!place || !mayInChannel(community, channelId, who.accountId, ChannelRight.view)) return refuse(noChannel)
    return { community, channelId, place, scope: channelScope(communityId, channelId) }
  }
  type Seen = ReturnType<typeof seenChannel>

  const findMessage = (scope: string, id: string) => {
    for (const kind of [message, reply]) {
      const row = rows.find(scope, kind, id)
      if (row?.value) return { kind, born: row.born, content: decode(kind.codec, row.value) }
    }
    return undefined
  }

  const demandRight = ({ community, channelId }: Seen, who: SignedIn, right: number, refusal: string) => {
    const now = Date.now()
    if (presentRights(community, channelId, who.accountId, now) & right) return
    const timeout = "You're in a timeout in this community and can't write or react until it ends."
    refuse(isInTimeout(community, who.accountId, now) ? timeout : refusal)
  }

  /** Checks what the node can read: the content of open channels. */
  const checkOpen = ({ community, channelId, place }: Seen, { accountId }: SignedIn, box: Uint8Array) => {
    if (place.encrypted) return
    const content = readOpen(box)
    const { text } = content
    demand(text.length <= longestText, 'message too long (at most 4000 characters)')
    demand(
      !text.includes('<@everyone>') || mayInChannel(community, channelId, accountId, ChannelRight.mentionEveryone),
      'You may not mention @everyone in this community.',
    )
    demand(
      !isAttaching(content) || mayInChannel(community, channelId, accountId, ChannelRight.attach),
      "You can't attach files in this channel.",
    )
  }

  const checkSlowMode = ({ community, scope, place }: Seen, { accountId }: SignedIn, messageId: string) => {
    if (place.slowModeSeconds === 0 || managesMessages(community, accountId)) return
    const wait = slowMode.take(`${scope}/${accountId}`, messageId, place.slowModeSeconds * 1000)
    demand(wait === 0, `slow mode is on; you can send again in ${durationText(wait)}`)
  }

  /** Whether it is sealed for exactly the present readers, and first of all with the key of the message it belongs to. */
  const isSealedRight = ({ community, channelId, place }: Seen, writing: Writing, who: SignedIn, firstKey?: string) => {
    const present = place.encrypted ? keys.present(community, channelId, writing.newKey, who) : undefined
    if (place.encrypted && (present === undefined || writing.keys.at(-1) !== present)) return false
    const right = new Set([firstKey, present].filter((key) => key !== undefined))
    demand(writing.keys.join() === [...right].join(), 'payload does not match the channel mode')
    return true
  }

  const writtenBy = ({ accountId, deviceId }: SignedIn, { keys: sealedWith, box, signature }: Writing) => ({
    authorId: accountId,
    device: deviceId,
    keys: sealedWith,
    box,
    signature,
  })

  const putMessage = (seen: Seen, writing: Writing, who: SignedIn) => {
    const { communityId, channelId, id, belongsTo, box, files: attached = [] } = writing
    const kind = belongsTo === '' ? message : reply
    const known = findMessage(seen.scope, id)
    if (known) {
      // sent again because its answer was lost
      demand(known.content.authorId === who.accountId, 'bad message id')
      return true
    }
    demandRight(seen, who, ChannelRight.send, "You can't send messages in this channel.")
    checkOpen(seen, who, box)
    demand(kind === message || findMessage(seen.scope, belongsTo)?.kind === message, 'no such message')
    demand(attached.length <= mostFiles, 'Up to 5 files can go with one message.')
    checkSlowMode(seen, who, id)
    if (!isSealedRight(seen, writing, who)) return false
    const fresh = { sentAt: Date.now(), editedAt: 0, withdrawn: false, threadId: belongsTo }
    rows.put(seen.scope, kind, id, { ...writtenBy(who, writing), ...fresh }, { sealedWith: writing.keys[0] })
    const areThere = files.attach(attached, id, who.accountId, communityId, channelId)
    demand(areThere, 'That file is no longer there.')
    return true
  }

  const putEdit = (seen: Seen, writing: Writing, who: SignedIn) => {
    const known = findMessage(seen.scope, writing.id)
    const isOwn = known?.content.authorId === who.accountId
    if (!known || !isOwn || known.content.withdrawn) return refuse('no such message')
    demandRight(seen, who, ChannelRight.send, "You can't send messages in this channel.")
    checkOpen(seen, who, writing.box)
    if (!isSealedRight(seen, writing, who, known.content.keys[0])) return false
    const edited = { ...known.content, ...writtenBy(who, writing), editedAt: Date.now() }
    rows.put(seen.scope, known.kind, writing.id, edited)
    return true
  }

  /** A reaction or a vote: born with its message, so that both are copied together. */
  const putAnswer = (seen: Seen, writing: Writing, who: SignedIn) => {
    const { id, belongsTo } = writing
    const kind = writing.kind === vote.number ? vote : reaction
    if (kind === reaction && rows.find(seen.scope, reaction, id)) return true
    const known = findMessage(seen.scope, belongsTo)
    if (!known || known.content.withdrawn) return refuse('no such message')
    demandRight(seen, who, ChannelRight.react, "You can't add reactions in this channel.")
    const own = rows
      .history(seen.scope, known.born, known.born + 1)
      .flatMap((row) => (row.kind === reaction.number && row.value ? decode(Reaction, row.value) : []))
      .filter(({ authorId }) => authorId === who.accountId)
    demand(kind === vote || own.length < mostReactions, 'A message can have at most 20 different reactions.')
    if (!isSealedRight(seen, writing, who, known.content.keys[0])) return false
    const answer = { ...writtenBy(who, writing), messageId: belongsTo, sentAt: Date.now() }
    rows.put(seen.scope, kind, id, answer, { born: known.born, sealedWith: writing.keys[0] })
    return true
  }

  /** False when it was sealed for others than the channel's present readers. */
  const put = (writing: Writing, who: SignedIn): boolean => {
    const { communityId, channelId, kind, id, belongsTo, box } = writing
    const seen = seenChannel(communityId, channelId, who)
    demand(kind === vote.number ? id === voteId(belongsTo, who.accountId) : isId(id), 'bad message id')
    const isAnswer = kind === reaction.number || kind === vote.number
    demand(box.length <= (isAnswer ? largestAnswer : largestBox), 'message too big')
    const tooFast = isAnswer ? "you're reacting too fast" : "you're sending messages too fast"
    node.rates.demand(`${who.accountId} writes`, writingsAMinute, minuteMs, tooFast)
    if (isAnswer) return putAnswer(seen, writing, who)
    return writing.edits ? putEdit(seen, writing, who) : putMessage(seen, writing, who)
  }

  node.serve(write, async (writing, connection, who) => {
    const taken = await changes.make(() => put(writing, who))
    return { taken, answer: node.hurry(connection) }
  })

  node.serve(takeBack, async ({ communityId, channelId, ids }, connection, who) => {
    await changes.make(() => {
      const { scope } = seenChannel(communityId, channelId, who)
      for (const id of ids) {
        if (rows.read(scope, reaction, id)?.authorId === who.accountId) rows.remove(scope, reaction, id)
      }
    })
    return node.hurry(connection)
  })

  node.change(core.deleteMessage, ({ communityId, channelId, messageId }, who) => {
    const { community, scope } = seenChannel(communityId, channelId, who)
    const known = findMessage(scope, messageId) ?? refuse('no such message')
    const { authorId, sentAt, threadId, device } = known.content
    demand(authorId === who.accountId || mayInChannel(community, channelId, who.accountId, ChannelRight.manageMessages))
    for (const { kind, id } of rows.history(scope, known.born, known.born + 1)) {
      if (kind === reaction.number) rows.remove(scope, reaction, id)
      if (kind === vote.number) rows.remove(scope, vote, id)
    }
    rows.remove(scope, pin, messageId)
    files.detach(communityId, messageId)
    const empty = { keys: [], box: new Uint8Array(), signature: new Uint8Array(), editedAt: 0 }
    rows.put(scope, known.kind, messageId, { authorId, device, sentAt, threadId, withdrawn: true, ...empty })
  })

  node.change(core.pinMessage, ({ communityId, channelId, messageId, pinned }, who) => {
    const { community, scope } = seenChannel(communityId, channelId, who)
    demand(mayPin(community, channelId, who.accountId), "You can't pin messages here.")
    const known = findMessage(scope, messageId)
    if (!known || known.content.withdrawn) return refuse('no such message')
    if (!pinned) rows.remove(scope, pin, messageId)
    else {
      const count = rows.list(scope, pin).length
      demand(count < mostPins, 'A channel can have at most 50 pinned messages. Unpin one first.')
      rows.put(scope, pin, messageId, { by: who.accountId, at: Date.now(), born: known.born })
    }
    node.log(communityId, who.accountId, { action: pinned ? 'pin' : 'unpin', channelId })
  })

  node.ask(core.sendTyping, ({ communityId, channelId }, who) => {
    const seen = seenChannel(communityId, channelId, who)
    demandRight(seen, who, ChannelRight.send, "You can't send messages in this channel.")
    news.signal({ kind: 'typing', scope: seen.scope, from: who.accountId, content: new Uint8Array() })
  })
}
