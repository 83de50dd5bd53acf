/**
 * Calls in conversations. People talk in the conversation's voice channel; signals make the others' devices ring. This class
 * knows the call that rings here and the one that the user has started, until somebody answers.
 */
import { observable, observableRef, runInAction } from 'mobx'
import { notifySystem } from '../../background/notifications'
import { amIDoNotDisturb } from '../../background/presence'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { HomePart } from '../home/home_part'
import type { ChannelIds } from '../messages/message_ids'
import { type CallEvent, parseCallEvent } from './call_event'

/** How long the person reads why the others don't answer. */
const reasonShownMs = 10_000

interface Ringing {
  readonly event: CallEvent
  /** The name of the conversation. */
  readonly title: string
}

const channelOf = ({ conversation: communityId, channel: channelId }: CallEvent): ChannelIds => ({
  communityId,
  channelId,
})

/** The voice channel of a conversation, which also has a channel for text. */
export const callChannel = ({ channels }: core.CommunityView) => channels.find(({ isVoice }) => isVoice)?.channelId

const sendSignal = ({ conversation: conversationId, channel: channelId, call: callId }: CallEvent, answer: string) =>
  // if this signal gets lost, the other side stops ringing after a while
  quietly(core.callAnswer({ conversationId, channelId, callId, answer }))

export class HomeCalls extends HomePart {
  /** The call that is ringing here. */
  @observableRef accessor incoming: Ringing | undefined = undefined
  /** The user's own call that nobody has answered yet. */
  @observableRef accessor outgoing: Ringing | undefined = undefined
  /** Whether a conversation's people can be called ("ready"), by the conversation's id. */
  @observable private accessor readiness = new Map<string, string>()
  #cancelTimeout = () => {}

  override start() {
    this.own(() => core.ringStop())
    this.own(
      onCoreEvent('call', (text) => {
        const event = parseCallEvent(text)
        if (event) this.#handle(event)
      }),
    )
    // leaving the voice channel while the call still rings hangs up
    this.react(
      () => this.outgoing !== undefined && !this.home.voice.inVoiceChannel(channelOf(this.outgoing.event)),
      (hasLeft) => hasLeft && this.#stopCalling({ missed: true }),
    )
    // a caller who closes the window sends no signal, but then nobody is in the call any more
    this.react(
      () => this.incoming !== undefined && this.home.voiceRooms.calls.has(this.incoming.event.conversation),
      (isAnybodyThere) => !isAnybodyThere && this.incoming && this.stopRinging(),
    )
    // somebody who joins has answered, even without the button for that
    this.react(
      () => this.outgoing !== undefined && this.home.voice.status?.people.some(({ isSelf }) => !isSelf) === true,
      (isAnswered) => isAnswered && this.#markAnswered(),
    )
  }

  /** The people in a conversation's call, if the user isn't in it. */
  othersIn(conversation: core.CommunityView) {
    const channelId = callChannel(conversation)
    if (channelId === undefined) return []
    const place = { communityId: conversation.communityId, channelId }
    const { voice, voiceRooms } = this.home
    return voice.inVoiceChannel(place) ? [] : voiceRooms.peopleIn(place).filter(({ isSelf }) => !isSelf)
  }

  readinessOf(conversationId: string) {
    return this.readiness.get(conversationId)
  }

  async checkCallReadiness(conversationId: string) {
    const readiness = await quietly(core.callReadiness({ conversationId }))
    if (readiness !== undefined) this.readiness.set(conversationId, readiness)
  }

  /** Calls the conversation's people, or joins them if they are in a call already. */
  async startOrJoinCall(conversation: core.CommunityView) {
    const { communityId, name } = conversation
    const channelId = callChannel(conversation)
    const isGoingOn = this.othersIn(conversation).length > 0
    if (channelId === undefined || (!isGoingOn && (this.outgoing || this.incoming))) return
    const { home } = this
    const place = { communityId, channelId }
    await home.voice.joinVoice(place)
    if (isGoingOn || this.ended || !home.voice.inVoiceChannel(place)) return
    try {
      const call = await core.startCall({ conversationId: communityId, channelId })
      if (this.ended) return
      const event = { kind: 'ring', conversation: communityId, channel: channelId, call, from: home.me, fromSelf: true }
      this.#cancelTimeout = this.after(core.ringDurationMs(), () => home.voice.leaveVoice(tr.callNotAnswered(name)))
      // set after the timeout: if somebody has joined already, a reaction in `start` now cancels that at once
      this.outgoing = { event, title: name }
    } catch (error) {
      await home.voice.leaveVoice(tr.callStartFailed(errorText(error)))
    }
  }

  async acceptCall() {
    const event = this.incoming?.event
    if (!event) return
    this.stopRinging()
    sendSignal(event, 'accept')
    // at the same time, so that the caller doesn't have to wait while this person is asked about unsaved text
    await Promise.all([
      this.home.voice.joinVoice(channelOf(event)),
      this.home.place.openConversation(event.conversation),
    ])
  }

  declineCall() {
    const event = this.incoming?.event
    if (!event) return
    this.stopRinging()
    sendSignal(event, 'decline')
  }

  stopRinging() {
    this.#cancelTimeout()
    core.ringStop()
    this.incoming = undefined
  }

  #handle(event: CallEvent) {
    const { kind, call, fromSelf } = event
    const isIncoming = this.incoming?.event.call === call
    if (kind === 'ring') {
      if (!fromSelf && !isIncoming) this.#ring(event)
    } else if (isIncoming) {
      // the caller gave up, or the person answered on another device
      if ((kind === 'cancel' && event.from === this.incoming?.event.from) || fromSelf) this.stopRinging()
    } else if (this.outgoing?.event.call === call && !fromSelf) {
      this.#handleAnswer(event, this.outgoing.title)
    }
  }

  #ring(event: CallEvent) {
    const { voice, data, inFront } = this.home
    // the user is in this channel already: both have called each other, or somebody has joined the call of a group
    if (voice.inVoiceChannel(channelOf(event))) {
      sendSignal(event, 'accept')
      return
    }
    if (voice.status || this.incoming || this.outgoing) {
      sendSignal(event, 'busy')
      return
    }
    const name = data.communities.find(({ communityId }) => communityId === event.conversation)?.name ?? ''
    this.incoming = { event, title: name || event.from }
    if (!amIDoNotDisturb()) {
      core.ringStart()
      if (!inFront) notifySystem(name, tr.callIncoming)
    }
    this.#cancelTimeout = this.after(core.ringDurationMs(), () => this.stopRinging())
  }

  #handleAnswer({ kind, conversation }: CallEvent, title: string) {
    if (kind === 'accept') this.#markAnswered()
    else if (kind === 'decline' || kind === 'busy') {
      // in a group, the core reports this only once everybody has refused
      this.#stopCalling({ missed: false })
      const isGroup = this.home.data.communities.some((one) => one.communityId === conversation && one.kind === 'group')
      // each of them may have had a different reason
      const text = isGroup ? tr.callNotAnswered : kind === 'busy' ? tr.callBusy : tr.callDeclined
      const reason = text(title)
      this.home.voice.leaveVoice(reason)
      this.after(reasonShownMs, () => this.home.voice.closeNotice(reason))
    }
  }

  #markAnswered() {
    this.#cancelTimeout()
    this.outgoing = undefined
  }

  /** Stops the ringing on the others' devices. If they have missed the call, a message in the conversation tells them. */
  async #stopCalling({ missed }: { readonly missed: boolean }) {
    const event = this.outgoing?.event
    if (!event) return
    runInAction(() => {
      this.#cancelTimeout()
      this.outgoing = undefined
    })
    sendSignal(event, 'cancel')
    if (!missed) return
    const { conversation: communityId, call: callId } = event
    const conversation = this.home.data.communities.find((one) => one.communityId === communityId)
    const channelId = conversation?.channels.find(({ isVoice }) => !isVoice)?.channelId
    if (channelId === undefined) return
    // the text is for versions that don't know messages about missed calls
    await quietly(core.postText({ communityId, channelId, callId, text: tr.callMissedFallbackText }))
    if (!this.ended) await this.home.data.reload()
  }
}
