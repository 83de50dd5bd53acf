/** Serves writing: drafts, the outbox, replies in threads, edits and reactions. */

import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { encode, make, named } from '../../../src/core_bridge/wire'
import { authorNow } from '../../model/community'
import { randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { mentionedIn } from '../../model/mentions'
import { filterRefusal, filtersOf, mentionsTooMany, protectionOf } from '../../model/protection'
import { Content, longestText, message, reaction, reply, textContent } from '../../model/rows'
import { isEmoji, reactionContent } from '../../model/said'
import type { Readable } from '../../model/searched'
import { attachAll, attachVoice, draftPictures } from '../../page/attaching'
import { fileViews, gifView } from '../../page/records/attached'
import type { MessagePlace } from '../../page/sealed_files'
import type { ChannelPlace, Session } from '../../page/session'
import { put, remove } from '../../page/store'
import { serveVerdict } from '../../page/verdicts'
import { takeBack } from '../../protocol/node_operations'
import { typing } from '../../protocol/signals'
import { mostReactions } from './model'

/** Refuses what the community's filters would hide from everybody else, so that the author learns of it. */
export const checkFilters = (session: Session, place: ChannelPlace, content: Readable) => {
  const { community, channel } = place
  const author = authorNow(community, channel.channelId, session.me)
  const written = { author, content, at: session.now(community.id) }
  // Gives nothing if no filter applies. A refusal that isn't about a word is thrown in any case,
  // and one about a word only if the community doesn't merely hide such messages.
  const refused = filterRefusal(community, written)
  // if the community only hides filtered words, the message is sent
  if (refused && !(refused.isWord && filtersOf(community).hide)) throw new CoreError(refused.refusal)
}

/** Checks a text before it is sent, since the node can't read it in an encrypted channel. */
export const checkText = (session: Session, place: ChannelPlace, content: Readable) => {
  const { text } = content
  const { community, channel } = place
  const author = authorNow(community, channel.channelId, session.me)
  // `length` counts UTF-16 units, so an emoji can cost several of the 4000. The number is also
  // written out in the refusal and has to change together with `longestText`.
  if (text.length > longestText) throw new CoreError('message too long (at most 4000 characters)')
  if (mentionedIn(text).includes('everyone') && !author.mayCallEverybody) {
    throw new CoreError('You may not mention @everyone in this community.')
  }
  // The node uses the same function for open channels, so page and node agree on what is too many.
  // The limit is read here only for the wording.
  if (mentionsTooMany(community, author, text)) {
    const { mentionsPerMessage } = protectionOf(community)
    throw new CoreError(`This community allows at most ${mentionsPerMessage} mentions in a message.`)
  }
  // Comes last, so a text that breaks several rules is refused for its length or its mentions
  // first.
  checkFilters(session, place, content)
}

/**
 * Looks only in the page's own copy of the channel. A deleted message is treated like an unknown
 * one, so it can't be edited or get reactions; `queue` doesn't use this, because it accepts
 * answers to deleted messages.
 */
export const findMessage = ({ channel }: ChannelPlace, messageId: string) => {
  const said = channel.get(messageId)
  if (!said || said.withdrawn) throw new CoreError('no such message')
  return said
}

/**
 * Gives undefined if the content has no GIF. The spread comes last, so the view's own fields win,
 * and the full address serves as preview only where the view has none.
 */
const queuedGif = (message: MessagePlace, content: Content) => {
  const gif = gifView(message, content)
  return gif && { id: '', preview: gif.address, ...gif }
}

/** A reply in a thread counts as an answer to the author of the thread's first message. */
export const threadAuthorId = ({ channel }: ChannelPlace, threadId: string) => channel.get(threadId)?.authorId ?? ''

const Draft = named(core.DraftView)
const draftKey = (key: string) => `draft/${key}`

/** Stores a draft's attachments and the message it answers on the device. The screen stores the draft's text itself. */
export const serveDrafts = (table: OperationTable<Session>) => {
  table.serve(core.keepDraft, async ({ key, draft }, { store }) => {
    const { replyTo, pictures, gif, files } = draft
    // One file and no picture make 0 + 1, so the draft is stored. With nothing but text there is
    // nothing to keep, and the row is removed below, which also clears what an earlier version of
    // the draft had attached.
    const hasOnlyText = !replyTo && !gif && pictures.length + files.length === 0
    const stored = { ...draft, pictures: await draftPictures(pictures) }
    await store.write([hasOnlyText ? remove(draftKey(key)) : put(draftKey(key), Draft, stored)])
  })

  // A draft that was never stored, or was removed, comes back as an empty one, so the screen
  // needn't treat it as a special case.
  table.serve(
    core.keptDraft,
    async ({ key }, { store }) => (await store.read(draftKey(key), Draft)) ?? make(core.DraftView, {}),
  )
}

export const serveSending = (table: OperationTable<Session>) => {
  table.serve(core.maxMessageLength, () => longestText)

  serveVerdict(table, core.deleteMessage, { about: ({ messageId }) => messageId, repeatAfterRestore: (args) => args })

  table.serve(core.sendTyping, async ({ communityId, channelId }, session) => {
    const { node, community } = session.community(communityId)
    // others would notice an invisible person by the signal, and also by the new key that they are sent
    if (session.isInvisible) return
    // Not awaited, and a failure is dropped: getting the key ready must neither delay the typing
    // signal nor make it fail.
    node.makeKeyReady(community, channelId).catch(() => {})
    await session.signals.send(node, typing, channelScope(communityId, channelId), undefined)
  })

  // Shared by texts and voice notes. It resolves once the outbox has taken the message, not when
  // the node has it, and returns the local id by which the message can be sent or discarded.
  const queue = async (session: Session, place: ChannelPlace, content: Content, replyMessageId: string | undefined) => {
    // this finds deleted messages too: somebody may have deleted the message while the person was writing the answer
    const replied = replyMessageId === undefined ? undefined : place.channel.get(replyMessageId)
    if (replyMessageId !== undefined && !replied) throw new CoreError('no such message')
    // Stays undefined if nothing is answered, and spreading that changes nothing. The author's id
    // is kept with the content, so that the outbox can name the person.
    const answers = replied && { replyTo: replied.id, replyBorn: replied.born, replyAuthorId: replied.authorId }
    const localId = randomId()
    const { community, channel } = place
    const about = { localId, communityId: community.id, channelId: channel.channelId }
    await session.outbox.add({ ...about, content: { ...content, ...answers } })
    return localId
  }

  table.serve(core.queueMessage, async (args, session) => {
    const place = session.channel(args.communityId, args.channelId)
    // Comes before the attachments are prepared, so a refused text costs no such work. The preview
    // is passed as `link`, the name it has in a message's content, so that the filters get it too.
    checkText(session, place, { ...args, link: args.linkPreview })
    const content = { ...textContent(args.text), ...(await attachAll(session, place, args)) }
    return queue(session, place, content, args.replyMessageId)
  })

  table.serve(core.queueVoiceNote, async (args, session) => {
    const place = session.channel(args.communityId, args.channelId)
    const voice = await attachVoice(session, place, args)
    return queue(session, place, { ...textContent(''), voice }, args.replyMessageId)
  })

  table.serve(core.sendQueued, ({ localId }, session) => session.outbox.send(localId))
  table.serve(core.discardQueued, ({ localId }, session) => session.outbox.discard(localId))
  table.serve(core.flushOutbox, (_args, session) => session.outbox.flush())

  // `Promise.all` keeps the order of the queue, even if a later entry's picture is ready first.
  table.serve(core.outbox, (_args, session) =>
    Promise.all(
      session.outbox.queued.map(async (queued) => {
        // A picture that can't be loaded is left out of its entry, since one rejection would
        // otherwise fail the whole list. The GIF's view wants a message id and gets the local one.
        const { localId, communityId, channelId, content, queuedAt, failed } = queued
        return {
          localId,
          communityId,
          channelId,
          text: content.text,
          picture: content.picture && (await session.files.waiting(content.picture).catch(() => undefined)),
          gif: queuedGif({ communityId, channelId, messageId: localId }, content),
          files: fileViews(content),
          replyAuthorName: content.replyTo === '' ? undefined : session.nameOf(communityId, content.replyAuthorId),
          voice: content.voice,
          error: session.outbox.whyWaiting(queued),
          failed,
          queuedAt,
        }
      }),
    ),
  )

  // Goes straight to the node and not through the outbox, so the screen learns of a failure from
  // this call.
  table.serve(core.sendReply, async ({ communityId, channelId, threadId, text }, session) => {
    const place = session.channel(communityId, channelId)
    checkText(session, place, { text })
    // Encoded once, before the first attempt, so that every repetition carries the same content.
    // The author's id is empty if the page doesn't have the thread's first message.
    const content = encode(Content, { ...textContent(text), replyAuthorId: threadAuthorId(place, threadId) })
    // The callback uses the node and community it is handed, not those in `place`, which were
    // looked up before any move.
    await session.keepers.retryWhileMoving(communityId, channelId, ({ node, community }) => {
      const about = { community, channelId, belongsTo: threadId, kind: reply.number, content }
      // recognises the same reply if it is sent again after an error
      return node.writeOnce(`${communityId}/${channelId}/${threadId}/${text}`, about)
    })
  })

  /** Posts the notice of a missed call. The text is for versions that can't show such a notice. */
  table.serve(core.postText, async ({ communityId, channelId, callId, text }, session) => {
    const { node, community } = session.channel(communityId, channelId)
    const content = encode(Content, { ...textContent(text), missedCall: true })
    // The name passed to `writeOnce` comes from the call, so a notice posted again for the same
    // call is recognised. Without a `belongsTo` the node stores a message of the channel, not a
    // reply.
    await node.writeOnce(`call/${callId}`, { community, channelId, belongsTo: '', kind: message.number, content })
  })

  table.serve(core.editMessage, async ({ communityId, channelId, messageId, text }, session) => {
    const place = session.channel(communityId, channelId)
    const { threadId, content: before, key } = findMessage(place, messageId)
    // the preview stays only while the text still has its link
    const link = before.link && text.includes(before.link.address) ? before.link : undefined
    // Everything else, such as files and the quoted message, is taken over from the old content,
    // because the node replaces the whole box and keeps nothing of the old one.
    const content = { ...before, text, link, isEdited: true }
    checkText(session, place, content)
    // `edits` makes the node look for an existing message of this author instead of storing a new
    // one. In an encrypted channel it also demands the message's first key beside the present one,
    // hence `messageKey`.
    await place.node.write({
      community: place.community,
      channelId,
      id: messageId,
      belongsTo: threadId,
      kind: (threadId === '' ? message : reply).number,
      content: encode(Content, content),
      edits: true,
      // A function, because the number must be read again for each attempt. If the copy is at 3,
      // the page sends 4; if another device has stored 4 meanwhile, the node answers false, the
      // copy is updated and the next attempt sends 5.
      nextEdition: () => (place.channel.get(messageId)?.edition ?? 0) + 1,
      messageKey: key || undefined,
    })
  })

  table.serve(core.react, async ({ communityId, channelId, messageId, emoji, added }, session) => {
    const place = session.channel(communityId, channelId)
    const said = findMessage(place, messageId)
    const all = place.channel.reactions(said)
    // A list, since the node can't compare emoji in encrypted channels: two devices of one person
    // may each have added the same one, and taking it back must remove both.
    const ownReactions = all.filter((one) => one.authorId === session.me && one.emoji === emoji)
    if (!added) {
      await session
        .keeper(communityId)
        .change(takeBack, { communityId, channelId, ids: ownReactions.map(({ id }) => id) })
      return
    }
    // Adding the same emoji twice changes nothing. The checks below concern only new reactions, so
    // taking one back is never refused by them.
    if (ownReactions.length > 0) return
    if (!isEmoji(emoji)) throw new CoreError('A reaction is one emoji.')
    // The new emoji is counted with the others, and reactions without an emoji are skipped. With
    // 20 different ones, a 21st is refused, but joining one of the 20 leaves the set at 20 and
    // passes. The node itself limits only how many each person adds.
    const different = new Set([emoji, ...all.flatMap((one) => one.emoji || [])])
    if (different.size > mostReactions) throw new CoreError('A message can have at most 20 different reactions.')
    // The name is made of message and emoji, so the same reaction sent again after an error is
    // recognised.
    await place.node.writeOnce(`reaction/${messageId}/${emoji}`, {
      community: place.community,
      channelId,
      belongsTo: messageId,
      kind: reaction.number,
      content: reactionContent(emoji),
      messageKey: said.key || undefined,
    })
  })
}
