/**
 * Records of a community's planned events. An event in a voice channel is visible to those who see the channel, any other to
 * all members.
 */
import { text, u64, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { channelScope, type Kind, kind } from '../../model/kind'
import { hourMs } from '../../model/times'

export const PlannedEvent = growing({
  title: field(1, text),
  description: field(2, text),
  /** Where the event takes place, if not in a voice channel. */
  place: field(3, text),
  channelId: field(4, text),
  start: field(5, u64),
  /** 0 if the event was saved without an end. */
  end: field(6, u64),
  creatorId: field(7, text),
  /** File id of the cover picture; empty if there is none. */
  cover: field(8, text),
})
export type PlannedEvent = Value<typeof PlannedEvent>

/** A row of this kind says that a person is interested in an event; its id names both (`interestId`). */
const Interest = growing({})

interface EventKinds {
  readonly event: Kind<PlannedEvent>
  readonly interest: Kind<Value<typeof Interest>>
}

export const ofCommunity: EventKinds = {
  event: kind(32, 'community', PlannedEvent),
  interest: kind(33, 'community', Interest),
}
export const ofChannel: EventKinds = {
  event: kind(46, 'channel', PlannedEvent),
  interest: kind(47, 'channel', Interest),
}

/** The scope and the kinds of an event's rows: the channel's if it is in a voice channel, else the community's. */
export const homeOf = (communityId: string, channelId: string) =>
  channelId === ''
    ? { ...ofCommunity, scope: communityId }
    : { ...ofChannel, scope: channelScope(communityId, channelId) }

export const interestId = (eventId: string, userId: string) => `${eventId}.${userId}`

/** An event without an end counts as an hour long. */
export const endOf = ({ start, end }: Pick<PlannedEvent, 'start' | 'end'>) => end || start + hourMs

export const isOver = (event: Pick<PlannedEvent, 'start' | 'end'>, now: number) => endOf(event) <= now

export const isLive = (event: Pick<PlannedEvent, 'start' | 'end'>, now: number) =>
  event.start <= now && !isOver(event, now)

export const largestCover = 512 * 1024
