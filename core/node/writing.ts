/** What people write: messages, replies in threads, reactions, and what becomes of them. */
import * as core from '../../src/core_bridge/core'
import { decode } from '../../src/core_bridge/wire'
import { isAttaching } from '../attached'
import { isId } from '../ids'
import { takeBack, type Writing, write } from '../node_operations'
import {
  ChannelRight,
  type Community,
  isInTimeout,
  managesMessages,
  mayInChannel,
  mayPin,
  presentRights,
} from '../rights'
import {
  Content,
  channel,
  channelScope,
  type Message,
  message,
  pin,
  Reaction,
  reaction,
  reply,
  vote,
  voteId,
} from '../rows'
import { ChannelKeys } from './channel_keys'
import type { SignedIn } from './connection'
import type { HomeNode } from './home_node'
import { durationText, Rates } from './rates'
import { demand, noChannel, ownCommunity, refuse } from './rules'

const longestText = 4000
const largestBox = 64 * 1024
const mostPins = 50
const mostReactions = 20
/** Five files, a picture, and that of a link. */
const mostFiles = 7
/** Nobody writes more, also who was without the node for a while. */
const messagesAMinute = 120

export const serveWriting = (node: HomeNode) => {
  const { rows, communities, changes, files, news } = node
  const keys = new ChannelKeys(rows)
  const rates = new Rates()

  /** A channel that the person sees. */
  const seenChannel = (communityId: string, channelId: string, who: SignedIn) => {
    const community = ownCommunity(communities, communityId, who)
    const place = community.get(channel, channelId)
    if (!place || !mayInChannel(community, channelId, who.accountId, ChannelRight.view)) return refuse(noChannel)
    return { community, place, scope: channelScope(communityId, channelId) }
  }

  const findMessage = (scope: string, id: string) => {
    for (const kind of [message, reply]) {
      const row = rows.find(scope, kind, id)
      if (row?.value) return { kind, born: row.born, content: decode(kind.codec, row.value) }
    }
    return undefined
  }

  const demandRight = (community: Community, channelId: string, who: SignedIn, right: number, refusal: string) => {
    const now = Date.now()
    if (presentRights(community, channelId, who.accountId, now) & right) return
    const timeout = "You're in a timeout in this community and can't write or react until it ends."
    refuse(isInTimeout(community, who.accountId, now) ? timeout : refusal)
  }

  /** Checks what the node can read: the content of open channels. */
  const checkOpen = (community: Community, channelId: string, { accountId }: SignedIn, box: Uint8Array) => {
    const content = decode(Content, box)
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

  const checkPace = (community: Community, scope: string, seconds: number, { accountId }: SignedIn) => {
    demand(
      !node.settings.limitsPace || rates.allow(accountId, messagesAMinute, 60_000),
      "you're sending messages too fast",
    )
    if (seconds === 0 || managesMessages(community, accountId)) return
    const slow = `${scope}/${accountId}`
    const wait = rates.waitMs(slow)
    demand(wait === 0, `slow mode is on; you can send again in ${durationText(wait)}`)
    rates.allow(slow, 1, seconds * 1000)
  }

  /** False when it was sealed for others than the channel's present readers. */
  const put = (writing: Writing, who: SignedIn): boolean => {
    const { communityId, channelId, id, belongsTo, box, signature, files: attached = [] } = writing
    const { community, place, scope } = seenChannel(communityId, channelId, who)
    const isReaction = writing.kind === reaction.number
    const isVote = writing.kind === vote.number
    const isAnswer = isReaction || isVote
    const known = findMessage(scope, isAnswer ? belongsTo : id)
    const written = { authorId: who.accountId, device: who.deviceId, keys: writing.keys, box, signature }
    demand(isVote ? id === voteId(belongsTo, who.accountId) : isId(id), 'bad message id')
    demand(box.length <= largestBox, 'message too big')

    if (!isAnswer && known && !writing.edits) {
      demand(known.content.authorId === who.accountId, 'bad message id')
      return true
    }
    if (isReaction && rows.find(scope, reaction, id)) return true

    if (place.encrypted) {
      const present = keys.present(community, channelId, writing.newKey, who)
      if (present === undefined || writing.keys.at(-1) !== present) return false
      const first = known?.content.keys[0]
      demand(first === undefined || writing.keys[0] === first, 'payload does not match the channel mode')
    } else {
      demand(writing.keys.length === 0, 'payload does not match the channel mode')
      if (!isAnswer) checkOpen(community, channelId, who, box)
    }

    if (isAnswer) {
      demandRight(community, channelId, who, ChannelRight.react, "You can't add reactions in this channel.")
      if (!known || known.content.withdrawn) return refuse('no such message')
      const others = rows
        .history(scope, known.born, known.born + 1)
        .flatMap(({ kind, value }) => (kind === reaction.number && value ? [decode(Reaction, value)] : []))
      const own = others.filter(({ authorId }) => authorId === who.accountId)
      demand(isVote || own.length < mostReactions, 'A message can have at most 20 different reactions.')
      const extra = { born: known.born, sealedWith: writing.keys[0] }
      rows.put(scope, isVote ? vote : reaction, id, { ...written, messageId: belongsTo, sentAt: Date.now() }, extra)
      return true
    }

    demandRight(community, channelId, who, ChannelRight.send, "You can't send messages in this channel.")
    if (writing.edits) {
      if (!known || known.content.withdrawn || known.content.authorId !== who.accountId)
        return refuse('no such message')
      rows.put(scope, known.kind, id, { ...known.content, ...written, editedAt: Date.now() })
      return true
    }
    checkPace(community, scope, place.slowModeSeconds, who)
    const inThread = belongsTo !== ''
    demand(!inThread || findMessage(scope, belongsTo)?.kind === message, 'no such message')
    const fresh: Message = { ...written, sentAt: Date.now(), editedAt: 0, withdrawn: false, threadId: belongsTo }
    rows.put(scope, inThread ? reply : message, id, fresh, { sealedWith: writing.keys[0] })
    demand(attached.length <= mostFiles, 'Up to 5 files can go with one message.')
    const areThere = files.attach(attached, id, who.accountId, communityId, channelId)
    demand(areThere, 'That file is no longer there.')
    return true
  }

  node.serve(write, async (writing, { reader }, who) => {
    const taken = await changes.make(() => put(writing, who))
    return { taken, answer: reader?.hurry() ?? 0 }
  })

  node.serve(takeBack, async ({ communityId, channelId, ids }, { reader }, who) => {
    await changes.make(() => {
      const { scope } = seenChannel(communityId, channelId, who)
      for (const id of ids) {
        if (rows.read(scope, reaction, id)?.authorId === who.accountId) rows.remove(scope, reaction, id)
      }
    })
    return reader?.hurry() ?? 0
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
    const { community, scope } = seenChannel(communityId, channelId, who)
    demandRight(community, channelId, who, ChannelRight.send, "You can't send messages in this channel.")
    news.signal({ kind: 'typing', scope, from: who.accountId, content: new Uint8Array() })
  })
}
