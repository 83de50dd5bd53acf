/** Who is in the voice channels of the open community, and which conversations have a call. */
import { observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { HomePart } from '../home/home_part'
import { type ChannelIds, channelKey } from '../messages/message_ids'

const nobody: readonly never[] = []

export class VoiceRooms extends HomePart {
  @observableRef private accessor rooms: readonly core.VoiceRoomView[] = nobody
  /** The people in each call of a conversation, by the conversation's id. */
  @observableRef accessor calls: ReadonlyMap<string, readonly core.VoicePersonView[]> = new Map()
  /** The community to which `rooms` belongs. */
  #community: string | undefined

  override start() {
    this.react(
      () => this.home.place.communityId,
      () => this.refresh(),
    )
    this.own(
      onCoreEvent('voice', (communityId) => {
        if (communityId === this.home.place.communityId) this.refresh()
        if (this.#conversations.includes(communityId)) this.#updateCall(communityId)
      }),
    )
    this.react(
      () => this.#conversations.join(),
      () => {
        for (const conversationId of this.#conversations) this.#updateCall(conversationId)
      },
    )
  }

  /** All people who are in the call of a conversation. */
  get callers() {
    return [...this.calls.values()].flat()
  }

  /** The people in a voice channel. For the user's own channel, these are the ones in the call's status, which is newer. */
  peopleIn(channel: ChannelIds): readonly core.VoicePersonView[] {
    const { voice } = this.home
    if (voice.status && voice.inVoiceChannel(channel)) return voice.status.people
    const people = this.rooms.find(({ channelId }) => channelId === channel.channelId)?.people ?? nobody
    return voice.justLeft === channelKey(channel) ? people.filter(({ isSelf }) => !isSelf) : people
  }

  /** The voice channel of a community in which a person is. */
  channelOf({ communityId, channels }: core.CommunityView, userId: string) {
    return channels.find(({ channelId }) =>
      this.peopleIn({ communityId, channelId }).some((person) => person.userId === userId),
    )
  }

  get #conversations() {
    return this.home.data.communities.filter(({ kind }) => kind !== 'community').map(({ communityId }) => communityId)
  }

  async #updateCall(communityId: string) {
    const rooms = await quietly(core.voiceRooms({ communityId }))
    const people = rooms?.flatMap((room) => room.people) ?? []
    if (this.ended || (people.length === 0 && !this.calls.has(communityId))) return
    const calls = new Map(this.calls)
    if (people.length > 0) calls.set(communityId, people)
    else calls.delete(communityId)
    this.calls = calls
  }

  async refresh() {
    const { communityId } = this.home.place
    if (communityId !== this.#community) this.rooms = nobody
    this.#community = communityId
    if (communityId === undefined) return
    const rooms = await quietly(core.voiceRooms({ communityId }))
    if (rooms && communityId === this.home.place.communityId) this.rooms = rooms
  }
}
