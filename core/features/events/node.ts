/** Stores planned events. They aren't encrypted, like the names of channels: people who join later can read them too. */
import * as core from '../../../src/core_bridge/core'
import { readPictureHeader } from '../../../src/platform/picture_header'
import { ChannelRight, type Community, mayInChannel } from '../../model/community'
import { randomId } from '../../model/ids'
import { channel } from '../../model/rows'
import { dayMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import { noChannel } from '../../node/files'
import { members, unlessInTimeout, whoMay } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { checkedName, demand, refuse } from '../../node/rules'
import { homeOf, interestId, isOver, largestCover, ofChannel, ofCommunity, type PlannedEvent } from './model'
import { tellBotsOfStarts } from './starts'

const mostUpcoming = 100
const longestText = 1000
const longestEventDays = 31
const furthestDays = 366

/**
 * Looks among the community's events first, then among those in channels. An event in a channel
 * that the person can't view is refused just like a missing one, so the answer doesn't reveal that
 * it exists.
 */
const findEvent = (community: Community, eventId: string, { accountId }: SignedIn) => {
  const event = community.get(ofCommunity.event, eventId) ?? community.get(ofChannel.event, eventId)
  const isVisible = !event?.channelId || mayInChannel(community, event.channelId, accountId, ChannelRight.view)
  return event && isVisible ? event : refuse('no such event')
}

/**
 * Expects the final event, after merging, and must pass before anything of it is stored. Times are
 * compared with the node's own clock.
 */
const checkEvent = (community: Community, event: PlannedEvent, { accountId }: SignedIn) => {
  const { description, place, channelId, start, end } = event
  const now = Date.now()
  demand(
    description.length <= longestText && place.length <= longestText,
    "An event's description and place are at most 1000 characters.",
  )
  demand(channelId !== '' || place.trim() !== '', 'Say where the event is: a voice channel, or a place or link.')
  // `undefined` for an unknown channel, hence the comparison with `true` below. The person saving
  // must be able to view the channel too.
  const isVoiceChannel =
    community.get(channel, channelId)?.isVoice && mayInChannel(community, channelId, accountId, ChannelRight.view)
  demand(channelId === '' || isVoiceChannel === true, "an event's channel must be a voice channel of the community")
  demand(end === 0 || end > start, 'An event ends after it starts.')
  // An end of 0 means none and passes here as well. An end exactly 31 days after the start is
  // still accepted.
  demand(end <= start + longestEventDays * dayMs, 'an event ends after its start, within 31 days')
  demand(start <= now + furthestDays * dayMs, 'an event can be at most a year ahead')
  // An event may have begun already, as long as it is still running: without an end, a start 59
  // minutes ago passes and one 61 minutes ago doesn't.
  demand(!isOver(event, now), 'that event is over already')
}

const whoManages = unlessInTimeout(whoMay('manageEvents', "You can't manage this community's events."))

export const serveEvents = (node: HomeNode) => {
  const { rows, files } = node
  tellBotsOfStarts(node)

  // Returns user ids, cut from row ids: for event `e1`, the row `e1.u7` gives `u7`. The dot in the
  // prefix keeps `e1` from matching rows of `e12`.
  const interestedIn = (community: Community, eventId: string) =>
    [...community.all(ofCommunity.interest).keys(), ...community.all(ofChannel.interest).keys()].flatMap((id) =>
      id.startsWith(`${eventId}.`) ? id.slice(eventId.length + 1) : [],
    )

  // Needs the event as stored, because its `channelId` tells in which scope the rows lie. The
  // cover's file stays, since `move` uses this too; whoever deletes an event for good must also
  // remove its file.
  const remove = (community: Community, eventId: string, { channelId }: PlannedEvent) => {
    const { scope, event, interest } = homeOf(community.id, channelId)
    for (const userId of interestedIn(community, eventId)) rows.remove(scope, interest, interestId(eventId, userId))
    rows.remove(scope, event, eventId)
  }

  /** Deletes events that ended more than a day ago. Fails if there are still too many for another one. */
  const forgetPast = (community: Community) => {
    const all = [...community.all(ofCommunity.event), ...community.all(ofChannel.event)]
    // Shifting the clock back a day makes `isOver` true only for events that ended at least a day
    // ago. Those that ended more recently still count towards the limit below: 99 leave room for
    // one more, 100 don't.
    const past = all.filter(([, event]) => isOver(event, Date.now() - dayMs))
    for (const [eventId, event] of past) {
      remove(community, eventId, event)
      files.removeAttached(community.id, noChannel, eventId)
    }
    demand(all.length - past.length < mostUpcoming, 'a community can have at most 100 upcoming events')
  }

  /** Removes an event from its former channel, and keeps the interest of people who can see the new one. */
  const move = (community: Community, eventId: string, before: PlannedEvent, channelId: string) => {
    // Has to be read before `remove`, which deletes these very rows. The event's own row isn't
    // written here; `saveEvent` does that afterwards in the new scope.
    const interested = interestedIn(community, eventId)
    remove(community, eventId, before)
    const { scope, interest } = homeOf(community.id, channelId)
    for (const userId of interested) {
      const sees = channelId === '' || mayInChannel(community, channelId, userId, ChannelRight.view)
      if (sees) rows.put(scope, interest, interestId(eventId, userId), {})
    }
  }

  // Replaces the event's cover and returns the file id to keep in its row. The file belongs to the
  // event's id, so the former cover goes first; without a new one, that is all that happens.
  const storeCover = (communityId: string, eventId: string, accountId: string, cover: Uint8Array | undefined) => {
    files.removeAttached(communityId, noChannel, eventId)
    if (!cover) return ''
    demand(cover.length <= largestCover && readPictureHeader(cover) !== undefined, 'bad picture')
    const id = randomId()
    files.put({ id, communityId, channelId: noChannel, accountId, belongsTo: eventId }, cover)
    return id
  }

  node.change(core.saveEvent, whoManages, (args, { community }, who) => {
    // the event as the dialog showed it when it was opened
    const { known: opened, cover, coverRemoved } = args
    const eventId = args.eventId ?? randomId()
    const before = args.eventId === undefined ? undefined : findEvent(community, eventId, who)
    // Only a new event is held to the limit, so a community that has reached it can still change
    // its events.
    if (!before) forgetPast(community)
    // race: a field that this person hasn't touched keeps what somebody else has saved since the dialog was opened
    const merged = <T>(value: T, atOpening: T | undefined, stored: T | undefined) =>
      stored !== undefined && value === atOpening ? stored : value
    const { channelId = '', end = 0 } = args
    // Channel and place answer one question, so they are kept or replaced together. If one person
    // moves the event to a channel while another changes the place from `Garden` to `Park`,
    // merging each alone would leave it with that channel and `Park`.
    const isPlaceUntouched = channelId === opened?.channelId && args.place === opened?.place
    const where = before && isPlaceUntouched ? before : { channelId, place: args.place }
    // For a field that was `Digging` at opening and is now stored as `Planting`, sending `Digging`
    // keeps `Planting`, while sending `Weeding` replaces it. A new event has nothing stored, so it
    // takes what was sent. The creator stays the same whoever edits.
    const event: PlannedEvent = {
      title: checkedName(
        merged(args.title, opened?.title, before?.title),
        100,
        "An event's title is 1 to 100 characters.",
      ),
      description: merged(args.description, opened?.description, before?.description).trim(),
      place: where.place.trim(),
      channelId: where.channelId,
      start: merged(args.start, opened?.start, before?.start),
      end: merged(end, opened?.end, before?.end),
      creatorId: before?.creatorId ?? who.accountId,
      cover: before?.cover ?? '',
    }
    // Checks the merged event rather than the request, since a start from one person and an end
    // from another may not fit together.
    checkEvent(community, event, who)
    // A row's scope depends on its channel, so the old rows must go before the event is written
    // below; otherwise it would remain in both places.
    if (before && before.channelId !== event.channelId) move(community, eventId, before, event.channelId)
    // With neither a new cover nor a request to remove it, the stored file and its id stay as they
    // are.
    const isOtherCover = cover !== undefined || coverRemoved
    const saved = isOtherCover ? { ...event, cover: storeCover(community.id, eventId, who.accountId, cover) } : event
    const { scope, event: kind } = homeOf(community.id, event.channelId)
    rows.put(scope, kind, eventId, saved)
    return eventId
  })

  node.remove(core.deleteEvent, whoManages, ({ eventId }, { community }, who) => {
    remove(community, eventId, findEvent(community, eventId, who))
    files.removeAttached(community.id, noChannel, eventId)
  })

  // Any visible event will do, without the right to manage events. The row's id names event and
  // person, so saying yes twice still counts once.
  node.change(core.setEventInterest, members, ({ eventId, meInterested }, { community }, who) => {
    const { channelId } = findEvent(community, eventId, who)
    const { scope, interest } = homeOf(community.id, channelId)
    const id = interestId(eventId, who.accountId)
    if (meInterested) rows.put(scope, interest, id, {})
    else rows.remove(scope, interest, id)
  })
}
