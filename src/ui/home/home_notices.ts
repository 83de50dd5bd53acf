/** Notifies the person of new messages, members, friends and reminders, as far as their settings allow. */
import { observableRef } from 'mobx'
import {
  messageBody,
  messageTitle,
  notifyNewMessages,
  notifyReminders,
  notifySystem,
} from '../../background/notifications'
import { notifyPrefs } from '../../background/notify_prefs'
import { amIDoNotDisturb } from '../../background/presence'
import { newMessageCue, Sounds } from '../../background/sounds'
import {
  type CommunityView,
  type FriendNewsView,
  membersUpdate,
  type NewMessageView,
  type VoiceRoomView,
  voiceRooms,
} from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { openEvents } from '../events/open_events'
import { plainTextOf } from '../messages/plain_text'
import { showInAppNotification } from '../parts/in_app_notification'
import { StoredIds } from '../parts/stored_ids'
import { HomePart } from './home_part'
import { newestReply } from './home_place'

/** By user id. */
type Names = ReadonlyMap<string, string>

/** In larger communities, notifications of new members give their number, not their names. */
const mostNamed = 500

/** In larger communities people join voice channels all the time, so there are no notifications of them. */
const mostMembersForVoice = 200

export class HomeNotices extends HomePart {
  /** The members of the person's own communities at the last check. */
  readonly #members = new Map<string, { readonly count: number; readonly names: Names }>()

  /** Communities that other people own. Stored, because one may be handed over to this person while Velwyn is closed. */
  readonly #ofOthers = new StoredIds('communities_of_others')
  #ofOthersLoaded = Promise.resolve()

  /** Who was in the voice channels of each community at its last voice event. */
  readonly #voiceRooms = new Map<string, readonly VoiceRoomView[]>()

  #notifyingOfVoice = Promise.resolve()

  /** The message that the last banner shows, and a function that closes the banner. */
  @observableRef private accessor lastBanner:
    | { readonly message: NewMessageView; readonly close: () => void }
    | undefined = undefined

  override start() {
    this.#ofOthersLoaded = this.#ofOthers.load()
    this.react(
      () => this.lastBanner !== undefined && this.home.sight.shows(this.lastBanner.message),
      (isVisible) => isVisible && this.lastBanner?.close(),
    )
    this.own(
      onCoreEvent('voice', (communityId) => {
        // one after the other, so that people are reported in the order in which they joined
        this.#notifyingOfVoice = this.#notifyingOfVoice.then(() => this.#notifyOfVoice(communityId))
      }),
    )
    this.react(
      () => this.home.data.communities,
      (communities) => {
        this.#notifyOfJoins(communities)
        this.#notifyOfOwnership(communities)
      },
    )
    this.own(onCoreEvent('events', () => this.notifyOfReminders()))
  }

  onNewMessages(messages: readonly NewMessageView[]) {
    const { inFront, sight, voice } = this.home
    const unseen = messages.filter((message) => !sight.shows(message))
    const cue = newMessageCue(unseen, { inVoice: voice.status !== undefined })
    if (cue) Sounds.play(cue)
    if (amIDoNotDisturb()) return
    if (!inFront) {
      notifyNewMessages(unseen, { plainText: plainTextOf, open: (message) => this.#open(message) })
      return
    }
    const message = unseen.at(-1)
    if (!message || !notifyPrefs.inApp) return
    const text = message.missedCall ? tr.callMissed : plainTextOf(message.text) || tr.notifyNewMessage
    const close = showInAppNotification({
      title: messageTitle(message),
      body: messageBody(text, unseen.length),
      onTap: () => this.#open(message),
    })
    this.lastBanner = { message, close }
  }

  notifyOfReminders() {
    notifyReminders((title, body, communityId) => this.#show(title, body, () => this.#openEvents(communityId)))
  }

  async #openEvents(communityId: string) {
    const { place } = this.home
    const went = await place.openCommunity(communityId)
    if (went && place.currentCommunity?.communityId === communityId) await openEvents(this.home, place.currentCommunity)
  }

  notifyOfFriends(news: readonly FriendNewsView[], open: () => void) {
    for (const { name, kind } of news) {
      const text = kind === 'request' ? tr.friendRequestFrom(name) : tr.friendRequestAccepted(name)
      this.#show(tr.friendsTitle, text, open)
    }
  }

  /** Notifies of new members in the person's own communities. The first call only remembers who is there. */
  async #notifyOfJoins(communities: readonly CommunityView[]) {
    for (const { communityId, name, kind, isOwner, memberCount: count } of communities) {
      const before = this.#members.get(communityId)
      if (kind !== 'community' || !isOwner || before?.count === count) continue
      // before the names are fetched, so that another call meanwhile doesn't notify of the same people
      this.#members.set(communityId, { count, names: before?.names ?? new Map() })
      const names = await this.#namesIn(communityId, count)
      this.#members.set(communityId, { count, names })
      if (!before || count < before.count || !notifyPrefs.joins) continue
      const newNames = [...names].flatMap(([userId, shown]) => (before.names.has(userId) ? [] : shown))
      // only bots have joined
      if (names.size > 0 && before.names.size > 0 && newNames.length === 0) continue
      const text = tr.notifyNewMembers(newNames.length || count - before.count)
      this.#show(name, newNames.length === 0 ? text : tr.labelValue({ label: text, value: newNames.join(', ') }))
    }
  }

  /** Notifies of communities that somebody has handed over to this person. */
  async #notifyOfOwnership(communities: readonly CommunityView[]) {
    await this.#ofOthersLoaded
    for (const { communityId, kind, name, isOwner } of communities) {
      const isUnchanged = isOwner !== this.#ofOthers.has(communityId)
      if (kind !== 'community' || isUnchanged) continue
      if (isOwner) {
        this.#ofOthers.drop([communityId])
        this.#show(name, tr.communityOwnedNow)
      } else this.#ofOthers.add(communityId)
    }
  }

  /** Notifies of people who have joined a voice channel. The first event of a community only remembers who is there. */
  async #notifyOfVoice(communityId: string) {
    const community = this.home.data.communities.find((one) => one.communityId === communityId)
    const isWanted =
      notifyPrefs.voice && community?.kind === 'community' && community.memberCount <= mostMembersForVoice
    const rooms = isWanted ? await quietly(voiceRooms({ communityId })) : undefined
    if (!community || !rooms || this.ended) return
    const before = this.#voiceRooms.get(communityId)
    this.#voiceRooms.set(communityId, rooms)
    for (const { channelId, people } of before ? rooms : []) {
      // the person sees who joins their own channel
      if (people.some(({ isSelf }) => isSelf)) continue
      const earlier = before?.find((room) => room.channelId === channelId)?.people ?? []
      const newcomer = people.find(({ userId }) => !earlier.some((one) => one.userId === userId))
      if (!newcomer) continue
      const channel = community.channels.find((one) => one.channelId === channelId)?.name ?? ''
      this.#show(community.name, tr.notifyJoinedChannel({ name: newcomer.name, channel }), () =>
        this.home.place.open(communityId, channelId, { inDirect: false }),
      )
    }
  }

  /** Names of the members; empty for large communities. Leaves out bots, since whoever adds one knows of it. */
  async #namesIn(communityId: string, count: number): Promise<Names> {
    const answer = count > mostNamed ? undefined : await quietly(membersUpdate({ communityId, token: '' }))
    const people = answer?.members?.filter(({ botKind }) => botKind === '')
    return new Map(people?.map(({ userId, name }) => [userId, name]))
  }

  async #open({ communityId, channelId, direct, threadId }: NewMessageView) {
    const { place } = this.home
    const went = await place.open(communityId, channelId, { inDirect: direct })
    if (went && threadId !== '' && place.channel?.channelId === channelId) place.openThread(threadId, newestReply)
  }

  #show(title: string, body: string, onTap?: () => void) {
    if (amIDoNotDisturb()) return
    if (!this.home.inFront) notifySystem(title, body, onTap)
    else if (notifyPrefs.inApp) showInAppNotification({ title, body, onTap })
  }
}
