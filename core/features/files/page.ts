/** Serves pictures, files, GIFs and polls in messages: sending, loading, saving and voting. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { encode, text } from '../../../src/core_bridge/wire'
import { openHarmlessFile, saveNewFile } from '../../../src/platform/host_operations'
import { filesIn, mostFileBytes, mostFiles, mostOptions } from '../../model/attached'
import { Content, longestText, message, reply, textContent, vote, voteId } from '../../model/rows'
import { voteContent } from '../../model/said'
import { attachedGif, attachedPicture, demandAttaching } from '../../page/attaching'
import { fileKindOf } from '../../page/file_kinds'
import { fingerprint } from '../../page/fingerprint'
import type { ChannelPlace, Session } from '../../page/session'
import { checkFilters, checkText, findMessage, threadAuthorId } from '../messages/page'
import { findLink, previewLink } from './link_preview'

/**
 * Sends a message without the outbox. If that fails and the person sends the same again, the message is there only once:
 * `attachmentName` and the text say whether it is the same.
 */
export const post = async (
  session: Session,
  { community, channel }: ChannelPlace,
  attachmentName: string,
  content: Content,
  threadId = '',
) => {
  const { id: communityId } = community
  const { channelId } = channel
  const files = filesIn(content)
  const isReply = threadId !== ''
  // Community, channel and thread are part of this, so the same picture and text sent to another
  // thread is a message of its own.
  const attempt = `${communityId}/${channelId}/${threadId}/${attachmentName}/${content.text}`
  try {
    // Node and community come from the `place` given here, not from the argument of `post`: they
    // can be others once the community has moved.
    await session.keepers.retryWhileMoving(communityId, channelId, async (place) => {
      // Files go first. If their upload fails, no message is written that names files which the
      // node doesn't have.
      await session.files.upload(place.node, communityId, channelId, files)
      const messageId = await place.node.writeOnce(attempt, {
        community: place.community,
        channelId,
        belongsTo: threadId,
        kind: (isReply ? reply : message).number,
        content: encode(Content, isReply ? { ...content, replyAuthorId: threadAuthorId(place, threadId) } : content),
        files: files.map(({ fileId }) => fileId),
      })
      // The message is written by now, so a failure of the cache is ignored. Otherwise the person
      // would be told that sending failed.
      await session.files.cacheSent({ communityId, channelId, messageId }, content).catch(() => {})
    })
  } finally {
    session.files.forget(files)
  }
}

const contentOf = (place: ChannelPlace, messageId: string) => findMessage(place, messageId).content

/**
 * The handlers for pictures and GIFs keep one order: find the channel, check the text, check the
 * right to attach, and only then prepare the attachment and call `post`. A refused message thus
 * costs no preparation and no upload.
 */
export const serveFiles = (table: OperationTable<Session>) => {
  table.serve(core.sendImage, async ({ communityId, channelId, picture, text, threadId }, session) => {
    const place = session.channel(communityId, channelId)
    checkText(session, place, { text })
    demandAttaching(session, place, "You can't post pictures in this channel.")
    const attached = await attachedPicture(session, picture)
    // The fingerprint is taken of the picture as the person gave it, not of the attached form, so
    // choosing the same picture again gives the same name.
    await post(session, place, `picture ${fingerprint(picture)}`, { ...textContent(text), picture: attached }, threadId)
  })

  table.serve(core.sendGif, async ({ communityId, channelId, gif, text, threadId }, session) => {
    const place = session.channel(communityId, channelId)
    checkText(session, place, { text, gif })
    demandAttaching(session, place, "You can't post pictures in this channel.")
    await post(
      session,
      place,
      `gif ${gif.address}`,
      { ...textContent(text), gif: await attachedGif(session, gif) },
      threadId,
    )
  })

  table.serve(core.sendPoll, async ({ communityId, channelId, question, options, multiple }, session) => {
    const place = session.channel(communityId, channelId)
    // Blank alternatives are dropped before they are counted: " Yes ", "" and "No" make a valid
    // poll of two, but "Yes" and " " are too few.
    const answers = options.map((option) => option.trim()).filter(Boolean)
    if (question.trim() === '' || answers.length < 2 || answers.length > mostOptions) {
      throw new CoreError('A poll needs a question and 2 to 10 alternatives.')
    }
    // The question and its alternatives share the limit of a single message text.
    if ([question, ...answers].join('').length > longestText) {
      throw new CoreError('message too long (at most 4000 characters)')
    }
    const poll = { question: question.trim(), options: answers, multiple }
    checkFilters(session, place, { text: '', poll })
    // A poll message has an empty text, so the name must hold the whole poll. Otherwise two
    // different polls in a channel would pass for the same attempt.
    await post(session, place, `poll ${JSON.stringify(poll)}`, { ...textContent(''), poll })
  })

  table.serve(core.vote, async ({ communityId, channelId, messageId, chosenIndexes }, session) => {
    const { node, community, channel } = session.channel(communityId, channelId)
    const said = findMessage({ node, community, channel }, messageId)
    const { content, key } = said
    const { options = [], multiple = false } = content.poll ?? {}
    // As a set, an index that is sent twice is one choice: [1, 1] is accepted in a poll that
    // allows only one.
    const chosen = new Set(chosenIndexes)
    // Indexes begin at 0, so with three alternatives 2 is the last valid one. A message without a
    // poll has no alternatives, and each index is refused.
    if ([...chosen].some((index) => index >= options.length) || (!multiple && chosen.size > 1)) {
      throw new CoreError('bad id')
    }
    await node.write({
      community,
      channelId,
      id: voteId(messageId, session.me),
      belongsTo: messageId,
      kind: vote.number,
      // the vote counts only while the poll is as it is now
      content: voteContent(chosen, said.pollMark),
      messageKey: key || undefined,
      // The vote's id is made from the message and the voter, so voting again writes to the same
      // id and needs a higher edition: 1 without an earlier vote, 2 after edition 1. As a
      // function, it looks at the stored vote only when it is called.
      nextEdition: () => (channel.voteOf(said, session.me)?.edition ?? 0) + 1,
    })
  })

  table.serve(core.lineImage, ({ communityId, channelId, messageId }, session) => {
    const place = session.channel(communityId, channelId)
    const { picture } = contentOf(place, messageId)
    if (!picture) throw new CoreError('no image in that message')
    return session.files.open(place.node, { communityId, channelId, messageId }, picture, 'picture')
  })

  table.serve(core.maxFiles, () => mostFiles)
  table.serve(core.maxFileBytes, () => mostFileBytes)
  table.serve(core.fileKind, ({ fileName }) => fileKindOf(fileName))

  table.serve(core.findLink, ({ text }) => findLink(text))
  table.serve(core.linkPreview, async ({ address }, { store, host }) => {
    // The setting is read for each link, so a change holds from the next one on. Only "off"
    // prevents the request to the linked site; other values leave previews on.
    const wanted = (await store.read('setting:link_previews', text)) !== 'off'
    return wanted ? previewLink(host, address) : undefined
  })

  // This picture came with the message and is loaded through the community's node, so the linked
  // site isn't asked when somebody reads the message.
  table.serve(core.linkPicture, ({ communityId, channelId, messageId }, session) => {
    const place = session.channel(communityId, channelId)
    const { link } = contentOf(place, messageId)
    if (!link?.picture) throw new CoreError('no image in that message')
    return session.files.open(place.node, { communityId, channelId, messageId }, link.picture, 'picture')
  })

  // Shared by saving and opening. The message is looked up at the time of the request, so an index
  // that its list of files doesn't have, such as 2 with two files, ends in an error that the
  // person can read.
  const openedFile = async (file: Parameters<typeof core.openFile>[0], session: Session) => {
    const place = session.channel(file.communityId, file.channelId)
    const attached = contentOf(place, file.messageId).files[file.fileIndex]
    if (!attached) throw new CoreError('That file is no longer there.')
    return { name: attached.name, content: await session.files.open(place.node, file, attached, 'file') }
  }

  // `directory` is meant for the host alone; the remaining fields say which file it is.
  table.serve(core.saveFile, async ({ directory, ...file }, session) =>
    session.host(saveNewFile, { directory, ...(await openedFile(file, session)) }),
  )

  table.serve(core.openFile, async (file, session) => {
    await session.host(openHarmlessFile, await openedFile(file, session))
  })
}
