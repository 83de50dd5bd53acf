/**
 * Calling people in a conversation. A call is the conversation's voice channel, and signals that ring: this knows who calls
 * the person, and whom they call, until somebody answers.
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

interface Ringing {
  readonly event: CallEvent
  /** What the conversation is called. */
  readonly title: string
}

const placeOf = ({ conversation: communityId, channel: channelId }: CallEvent): ChannelIds => ({
  communityId,
  channelId,
})

/** People talk in one channel of their conversation and write in the other. */
export const callChannel = ({ channels }: core.CommunityView) => channels.find(({ isVoice }) => isVoice)?.channelId

const answer = ({ conversation: conversationId, channel: channelId, call: callId }: CallEvent, answer: string) =>
  // the other side stops ringing by itself if this doesn't arrive
  quietly(core.callAnswer({ conversationId, channelId, callId, answer }))

export class HomeCalls extends HomePart {
  /** Somebody calls the person. */
  @observableRef accessor incoming: Ringing | undefined = undefined
  /** The person calls somebody, and nobody has answered yet. */
  @observableRef accessor call: Ringing | undefined = undefined
  /** What the core said of each conversation: whether somebody there can be called. */
  @observable private accessor readiness = new Map<string, string>()
  #stopWaiting = () => {}

  override start() {
    this.own(() => core.ringStop())
    this.own(
      onCoreEvent('call', (text) => {
        const event = parseCallEvent(text)
        if (event) this.#handle(event)
      }),
    )
    // whoever leaves while it still rings has hung up, however they left
    this.react(
      () => this.call !== undefined && !this.home.voice.inVoiceChannel(placeOf(this.call.event)),
      (hasLeft) => hasLeft && this.#stopCalling({ missed: true }),
    )
    // whoever closed their window while it rang has given up without a word
    this.react(
      () => this.incoming !== undefined && this.home.voiceRooms.calls.has(this.incoming.event.conversation),
      (isThere) => !isThere && this.incoming && this.stopRinging(),
    )
    // whoever has come has answered, whatever they pressed
    this.react(
      () => this.call !== undefined && this.home.voice.status?.people.some(({ isSelf }) => !isSelf) === true,
      (isAnswered) => isAnswered && this.#beginTalking(),
    )
  }

  /** Who talks in an open conversation while the person doesn't. */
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

  async placeCall(conversation: core.CommunityView) {
    const { communityId, name } = conversation
    const channelId = callChannel(conversation)
    // a call that goes on has rung already
    const goesOn = this.othersIn(conversation).length > 0
    if (channelId === undefined || (!goesOn && (this.call || this.incoming))) return
    const { home } = this
    const place = { communityId, channelId }
    await home.voice.joinVoice(place)
    if (goesOn || this.ended || !home.voice.inVoiceChannel(place)) return
    try {
      const call = await core.startCall({ conversationId: communityId, channelId })
      if (this.ended) return
      const event = { kind: 'ring', conversation: communityId, channel: channelId, call, from: home.me, fromSelf: true }
      this.#stopWaiting = this.after(core.ringDurationMs(), () => home.voice.leaveVoice(tr.callNotAnswered(name)))
      // last: whoever has come meanwhile has answered, and nobody waits any more
      this.call = { event, title: name }
    } catch (error) {
      await home.voice.leaveVoice(tr.callStartFailed(errorText(error)))
    }
  }

  async acceptCall() {
    const event = this.incoming?.event
    if (!event) return
    this.stopRinging()
    answer(event, 'accept')
    // nobody waits for a question about a half-written text
    await Promise.all([this.home.voice.joinVoice(placeOf(event)), this.home.place.openConversation(event.conversation)])
  }

  declineCall() {
    const event = this.incoming?.event
    if (!event) return
    this.stopRinging()
    answer(event, 'decline')
  }

  stopRinging() {
    this.#stopWaiting()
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
    } else if (this.call?.event.call === call && !fromSelf) {
      this.#answered(event, this.call.title)
    }
  }

  #ring(event: CallEvent) {
    const { voice, data, inFront } = this.home
    // two who call each other at once have found each other, and whoever joins a group's call isn't turned away
    if (voice.inVoiceChannel(placeOf(event))) {
      answer(event, 'accept')
      return
    }
    if (voice.status || this.incoming || this.call) {
      answer(event, 'busy')
      return
    }
    const name = data.communities.find(({ communityId }) => communityId === event.conversation)?.name ?? ''
    this.incoming = { event, title: name || event.from }
    if (!amIDoNotDisturb()) {
      core.ringStart()
      if (!inFront) notifySystem(name, tr.callIncoming)
    }
    this.#stopWaiting = this.after(core.ringDurationMs(), () => this.stopRinging())
  }

  #answered({ kind, conversation }: CallEvent, title: string) {
    if (kind === 'accept') this.#beginTalking()
    else if (kind === 'decline' || kind === 'busy') {
      this.#stopCalling({ missed: false })
      const isGroup = this.home.data.communities.some((one) => one.communityId === conversation && one.kind === 'group')
      // of several people each may have had a reason of their own
      const text = isGroup ? tr.callNotAnswered : kind === 'busy' ? tr.callBusy : tr.callDeclined
      this.home.voice.leaveVoice(text(title))
    }
  }

  #beginTalking() {
    this.#stopWaiting()
    this.call = undefined
  }

  /** The others stop ringing; whoever missed the call finds it in the conversation. */
  async #stopCalling({ missed }: { readonly missed: boolean }) {
    const event = this.call?.event
    if (!event) return
    runInAction(() => {
      this.#stopWaiting()
      this.call = undefined
    })
    answer(event, 'cancel')
    if (!missed) return
    const { conversation: communityId, call: callId } = event
    const conversation = this.home.data.communities.find((one) => one.communityId === communityId)
    const channelId = conversation?.channels.find(({ isVoice }) => !isVoice)?.channelId
    if (channelId === undefined) return
    await quietly(core.postText({ communityId, channelId, callId, text: tr.callMissedFallbackText }))
    if (!this.ended) await this.home.data.reload()
  }
}
