/**
 * Messages that are being sent. They are shown below the newest message until they arrive there as sent ones. The core stores
 * them over restarts, and sends them as soon as it can.
 */
import { computed, observableShallow, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { make } from '../../core_bridge/wire'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { formatDuration } from '../../l10n/times'
import { readPictureHeader } from '../../platform/picture_header'
import { attempt } from '../../toolkit/attempt'
import { showNotice } from '../../toolkit/launchers'
import { HomePart } from '../home/home_part'
import { channelKey, messageKey } from '../messages/message_ids'
import { messageImages } from '../messages/message_image'
import { attachedParts, Outgoing, quoteOf, type Unsent } from '../messages/outgoing'

/** If a message takes longer than this to be sent, it says why. */
const lateAfterMs = 2500

/** The name under which people save a voice message that their program can't play. */
const voiceFileName = 'voice-message.webm'

export class HomeOutbox extends HomePart {
  @observableShallow accessor outgoing: Outgoing[] = []
  #queuing: Promise<unknown> = Promise.resolve()

  override start() {
    this.refresh()
  }

  /** Messages of the open channel that aren't among its lines yet, in the order in which they were written. */
  @computed get inOpenChannel(): readonly Outgoing[] {
    const { history, place } = this.home
    const inChannel = this.outgoing.filter(({ channel }) => channelKey(channel) === place.key)
    if (inChannel.length === 0) return inChannel
    const ids = new Set(inChannel.map(({ localId }) => localId))
    const arrived = new Set(history.lines.map(({ id }) => id).filter((id) => ids.has(id)))
    return inChannel.filter(({ localId = '' }) => !arrived.has(localId))
  }

  /** What the list shows for a message until it is sent. */
  createOutgoing(message: Unsent) {
    const { channel, text, replyTo, attached, voice } = message
    const reply = replyTo && quoteOf(replyTo)
    const line = this.#lineOf({ id: crypto.randomUUID(), text, reply, voice, ...attachedParts(attached) })
    return new Outgoing(this, channel, line, message)
  }

  /** Shows a message below the newest one, and sends it. */
  send(message: Unsent) {
    return this.deliver(this.createOutgoing(message))
  }

  /** Sends a message, or tries again. A message that the core has already is never queued twice. */
  async deliver(outgoing: Outgoing) {
    const { line, message } = outgoing
    const picture = message?.attached.picture?.bytes
    if (picture) messageImages.put(messageKey({ ...outgoing.channel, messageId: line.id }), picture)
    runInAction(() => {
      if (!this.outgoing.includes(outgoing)) this.outgoing.push(outgoing)
      outgoing.sending = true
      outgoing.error = undefined
    })
    this.after(lateAfterMs, () => this.refresh())
    try {
      // without `message` it was restored, and has its `localId`
      if (message) outgoing.localId ??= await this.#queueInTurn(message)
      const { localId = '' } = outgoing
      // the sent message will have this id, and shows the same picture at once
      if (picture) messageImages.put(messageKey({ ...outgoing.channel, messageId: localId }), picture)
      await core.sendQueued({ localId })
    } catch (error) {
      // without a `localId` the core hasn't taken the message
      if (outgoing.localId === undefined && message && this.home.composer.restoreUnsent(message)) {
        this.#remove(outgoing)
        showNotice(tr.messageSendFailed(errorText(error)))
        return
      }
      runInAction(() => {
        outgoing.sending = false
        // once the core has a message, it tries again by itself
        outgoing.refused = outgoing.localId === undefined
        outgoing.error = errorText(error)
      })
      await this.refresh()
      return
    }
    await this.home.data.reload()
    this.#remove(outgoing)
  }

  /** Puts a refused message back into the field, so that the person can correct it. */
  async editRefused(outgoing: Outgoing) {
    const { message } = outgoing
    if (message && this.home.composer.editAgain(message)) await this.discard(outgoing)
  }

  async discard(outgoing: Outgoing) {
    const { localId, message } = outgoing
    const isDiscarded = localId === undefined || (await attempt(() => core.discardQueued({ localId })))
    if (!isDiscarded) return
    if (message) this.home.composer.stopStoring(message)
    this.#remove(outgoing)
  }

  /** Updates the list from the messages that the core still has to send. */
  async refresh() {
    const queued = await quietly(core.outbox())
    if (!queued || this.ended || (queued.length === 0 && this.outgoing.length === 0)) return
    const queuedById = new Map(queued.map((message) => [message.localId, message]))
    runInAction(() => {
      this.outgoing = this.outgoing.filter(
        ({ sending, localId }) => sending || localId === undefined || queuedById.has(localId),
      )
      for (const outgoing of this.outgoing) {
        const message = queuedById.get(outgoing.localId ?? '')
        if (message) setProblem(outgoing, message)
      }
      // a message that is just being queued may be in the answer, but has no `localId` here yet, and would appear twice
      if (this.outgoing.some(({ sending, localId }) => sending && localId === undefined)) return
      const shownIds = new Set(this.outgoing.map(({ localId }) => localId))
      this.outgoing.push(
        ...queued.filter(({ localId }) => !shownIds.has(localId)).map((message) => this.#restore(message)),
      )
    })
  }

  /** The line that a message will be once it is sent. */
  #lineOf(written: Pick<core.LineView, 'id' | 'text'> & Partial<core.LineView>) {
    const { data, me, ownName } = this.home
    const mentions = data.members.filter(({ userId }) => written.text.includes(`<@${userId}>`))
    return make(core.LineView, {
      authorId: me,
      authorName: ownName.shown,
      mine: true,
      sentAt: Date.now(),
      mentions,
      ...written,
    })
  }

  /** Queues messages in the order in which they were written: a picture takes longer to prepare than the text after it. */
  #queueInTurn(message: Unsent) {
    const queued = this.#queuing.then(() => this.#queue(message))
    this.#queuing = queued.catch(() => {})
    return queued
  }

  /** Gives a message to the core, which stores it from then on. Until then the draft stores it, except for recordings. */
  async #queue(message: Unsent) {
    const { channel, text, replyTo, linkPreview, attached, voice } = message
    if (voice) {
      const duration = formatDuration(voice.durationMs)
      const fallback = { text: tr.voiceMessageFallbackText(duration), fileName: voiceFileName }
      return core.queueVoiceNote({ ...channel, ...voice, ...fallback, replyMessageId: replyTo?.id })
    }
    const localId = await core.queueMessage({
      ...channel,
      text,
      replyMessageId: replyTo?.id,
      linkPreview,
      picture: attached.picture?.bytes,
      gif: attached.gif,
      files: attached.files,
      // for versions that can't show the attachment
      fallbackText: tr.fileNeedsUpdate,
    })
    this.home.composer.stopStoring(message)
    return localId
  }

  /** For a message that was queued before the last restart. */
  #restore(queued: core.QueuedView) {
    const { localId, communityId, channelId, text, picture, gif, files, voice, replyAuthorName, queuedAt } = queued
    const size = picture && readPictureHeader(picture)
    if (picture) messageImages.put(messageKey({ communityId, channelId, messageId: localId }), picture)
    const line = this.#lineOf({
      id: localId,
      text,
      sentAt: queuedAt,
      ...attachedParts({ picture: size && { bytes: picture, ...size }, gif, files: [] }),
      // the core returns files as a line has them
      files,
      voice,
      reply: replyAuthorName === undefined ? undefined : quoteWithoutText(replyAuthorName),
    })
    const outgoing = new Outgoing(this, { communityId, channelId }, line)
    outgoing.localId = localId
    setProblem(outgoing, queued)
    return outgoing
  }

  #remove(outgoing: Outgoing) {
    this.outgoing = this.outgoing.filter((other) => other !== outgoing)
  }
}

/** For a restored reply: the core only returns whose message it answers. */
const quoteWithoutText = (authorName: string): core.LineView['reply'] => ({
  messageId: '',
  authorId: '',
  authorName,
  text: tr.replyingTo(authorName),
  kind: 'text',
})

const setProblem = (outgoing: Outgoing, { error, failed }: core.QueuedView) => {
  outgoing.error = error === undefined ? undefined : errorText(error)
  outgoing.refused = failed
}
