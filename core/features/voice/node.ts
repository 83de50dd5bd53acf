/** Who is in which voice channel, whom the others hear, and what moderators do about it. */
import * as core from '../../../src/core_bridge/core'
import type { Refusal } from '../../../src/core_bridge/native_core'
import { part } from '../../../src/platform/part'
import {
  ChannelRight,
  type Community,
  isInTimeout,
  mayActOn,
  mayInChannel,
  type Permission,
} from '../../model/community'
import { channelScope, placeOf } from '../../model/kind'
import { about, away, channel, member, profile, role } from '../../model/rows'
import { minuteMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import type { PageFeed } from '../../node/page_feed'
import { demand, ownCommunity, refuse } from '../../node/rules'
import type { Stream } from '../../protocol/media'
import { saidByNode } from '../../protocol/signals'
import { flowsAmong, type Present } from './audience'
import { enterVoice, type Guest, leaveVoice, showVoiceState, silenced, voiceEnded, voiceRoom } from './model'

const mostInRoom = 50
/** Everybody who sees the channel hears of each. */
const changesAMinute = 120
const lookEveryMs = 1000

/** Somebody in a voice channel, with one of their devices. */
export class Talker implements Present {
  muted = false
  deafened = false
  readonly watchers = new Map<Stream, Set<Talker>>()

  constructor(
    readonly who: SignedIn,
    readonly room: string,
    /** By this the others tell whose packets they get. */
    readonly seat: number,
  ) {}

  get userId() {
    return this.who.accountId
  }

  get guest(): Guest {
    const { who, seat, muted, deafened } = this
    return { userId: who.accountId, device: who.deviceId, seat, muted, deafened }
  }
}

export class VoiceRooms {
  readonly #rooms = new Map<string, Set<Talker>>()
  /** By account: everybody is in one place at a time. */
  readonly #talkers = new Map<string, Talker>()
  /** At which of their versions communities were reviewed. */
  readonly #reviewed = new WeakMap<Community, number>()
  /** Rooms with somebody in a timeout, which ends without any change. */
  readonly #waiting = new Set<string>()
  readonly #leavers: ((talker: Talker) => void)[] = []
  #seats = 0

  constructor(private readonly node: HomeNode) {
    setInterval(() => {
      for (const room of this.#waiting) this.tellRelay(room)
    }, lookEveryMs).unref()
  }

  /** Acts when somebody has left, however that came. */
  onLeft(act: (talker: Talker) => void) {
    this.#leavers.push(act)
  }

  talkerOf(accountId: string) {
    return this.#talkers.get(accountId)
  }

  enter(who: SignedIn, room: string) {
    const known = this.#talkers.get(who.accountId)
    if (known?.room === room && known.who.deviceId === who.deviceId) return known
    const others = this.#in(room).filter((talker) => talker !== known)
    demand(others.length < mostInRoom, 'the voice channel is full')
    if (known && known.who.deviceId !== who.deviceId) this.end(known)
    else if (known) this.leave(known)
    const talker = new Talker(who, room, ++this.#seats)
    this.#talkers.set(who.accountId, talker)
    this.#rooms.set(room, new Set([...others, talker]))
    return talker
  }

  leave(talker: Talker) {
    const talkers = this.#rooms.get(talker.room)
    if (!talkers?.delete(talker)) return
    if (talkers.size === 0) this.#rooms.delete(talker.room)
    this.#talkers.delete(talker.who.accountId)
    for (const act of this.#leavers) act(talker)
    this.tell(talker.room)
  }

  /** For the socket by which they talk: without it they aren't there for long. */
  ticketFor(talker: Talker) {
    return this.node.relay.ticketFor('sound', talker.seat, () => this.leave(talker))
  }

  /** Has somebody leave, and tells their page why. */
  end(
    talker: Talker,
    { reason = '', movedTo = '', by = '' }: { reason?: Refusal | ''; movedTo?: string; by?: string } = {},
  ) {
    const { room, who } = talker
    // whoever was removed hears nothing of the channel any more
    this.node.news.signal(saidByNode(voiceEnded, who.accountId, { room, reason, movedTo, by }), who.deviceId)
    this.leave(talker)
  }

  /** Whoever may no longer be there has to go, people and removed devices; all go on where the community has moved. */
  review(communityId: string) {
    const community = this.node.communities.find(communityId)
    // one commit may have changed a hundred channels
    if (community && this.#reviewed.get(community) === community.version) return
    if (community) this.#reviewed.set(community, community.version)
    for (const room of [...this.#rooms.keys()]) {
      const { communityId: there, channelId = '' } = placeOf(room)
      if (there !== communityId) continue
      const readers = new Set(community?.readers(channelId).map(({ device }) => device.id))
      for (const talker of this.#in(room)) {
        const { accountId, deviceId } = talker.who
        const mayStay =
          community && readers.has(deviceId) && mayInChannel(community, channelId, accountId, ChannelRight.connect)
        if (!community) this.end(talker, { reason: 'the owner deleted this community' })
        else if (!community.get(member, accountId)) this.end(talker, { reason: 'no longer a member' })
        else if (!mayStay) this.end(talker, { reason: "you can't join this voice channel" })
        else if (community.about?.keptBy) this.end(talker, { movedTo: channelId })
      }
      this.tellRelay(room)
    }
  }

  /** Tells people who is there, and the relay who gets what from whom. */
  tell(room: string) {
    this.node.news.signal(saidByNode(voiceRoom, room, this.#shown(room)))
    this.tellRelay(room)
  }

  tellRelay(room: string) {
    const { communityId, channelId = '' } = placeOf(room)
    const community = this.node.communities.find(communityId)
    const talkers = this.#in(room)
    // one moment for both: a timeout that ended in between would never be told
    const now = Date.now()
    const flows = community ? flowsAmong(community, channelId, talkers, now) : []
    if (community && talkers.some(({ userId }) => isInTimeout(community, userId, now))) this.#waiting.add(room)
    else this.#waiting.delete(room)
    this.node.relay.tell({ room, seats: talkers.map(({ seat }) => seat), flows })
  }

  /** A page that opens a channel learns who is there; also that nobody is, since it may remember others. */
  tellWhoOpens(feed: PageFeed, scope: string) {
    if (this.isRoom(scope)) feed.signal(saidByNode(voiceRoom, scope, this.#shown(scope)))
  }

  isRoom(scope: string) {
    const { communityId, channelId = '' } = placeOf(scope)
    return this.node.communities.find(communityId)?.get(channel, channelId)?.isVoice === true
  }

  #shown(room: string) {
    return { guests: this.#in(room).map(({ guest }) => guest) }
  }

  #in(room: string) {
    return [...(this.#rooms.get(room) ?? [])]
  }
}

/** Counts what somebody changes in voice, for all to see. */
export const demandCalm = ({ rates }: HomeNode, { accountId }: SignedIn) =>
  rates.demand(`${accountId} voice`, changesAMinute, minuteMs, 'too many changes; wait a moment')

export const voiceRoomsOf = part((node: HomeNode) => new VoiceRooms(node))

const demandMayConnect = (community: Community, channelId: string, accountId: string, refusal: Refusal) => {
  demand(community.get(channel, channelId)?.isVoice === true, 'not a voice channel')
  demand(mayInChannel(community, channelId, accountId, ChannelRight.connect), refusal)
}

interface Target {
  readonly communityId: string
  readonly userId: string
}

export const serveVoice = (node: HomeNode) => {
  const rooms = voiceRoomsOf(node)
  node.news.onOpened((feed, scope) => rooms.tellWhoOpens(feed, scope))
  for (const kind of [about, member, role, channel, profile, silenced, away]) {
    node.onCommitted<unknown>(kind, ({ scope }) => rooms.review(placeOf(scope).communityId))
  }

  node.answer(enterVoice, ({ communityId, channelId, muted, deafened }, who) => {
    demandCalm(node, who)
    const community = ownCommunity(node.communities, communityId, who)
    demandMayConnect(community, channelId, who.accountId, "you can't join this voice channel")
    const talker = rooms.enter(who, channelScope(communityId, channelId))
    Object.assign(talker, { muted, deafened })
    rooms.tell(talker.room)
    return { ticket: rooms.ticketFor(talker), seat: talker.seat }
  })

  const ownTalker = ({ accountId, deviceId }: SignedIn) => {
    const talker = rooms.talkerOf(accountId)
    return talker?.who.deviceId === deviceId ? talker : undefined
  }

  node.answer(leaveVoice, (_args, who) => {
    const talker = ownTalker(who)
    if (talker) rooms.leave(talker)
    return {}
  })

  node.answer(showVoiceState, ({ muted, deafened }, who) => {
    demandCalm(node, who)
    const talker = ownTalker(who) ?? refuse('not in a voice channel')
    Object.assign(talker, { muted, deafened })
    rooms.tell(talker.room)
    return {}
  })

  /** The community of somebody whom the moderator may treat so. */
  const moderated = ({ communityId, userId }: Target, who: SignedIn, permission: Permission) => {
    const community = ownCommunity(node.communities, communityId, who)
    demand(community.about?.kind === 'community', 'voice moderation is for communities')
    demand(mayActOn(community, who.accountId, userId, permission))
    return community
  }

  /** Somebody in voice there, whom the moderator may take elsewhere. */
  const movable = (target: Target, who: SignedIn) => {
    const community = moderated(target, who, 'moveMembers')
    const talker = rooms.talkerOf(target.userId)
    return talker && placeOf(talker.room).communityId === target.communityId
      ? { community, talker }
      : refuse('not in a voice channel')
  }

  node.answer(core.voiceMoveMember, (args, who) => {
    const { communityId, userId, channelId } = args
    const { community, talker } = movable(args, who)
    demand(talker.room !== channelScope(communityId, channelId), 'already in that voice channel')
    demandMayConnect(community, channelId, who.accountId, "you can't join that voice channel")
    demandMayConnect(community, channelId, userId, "they can't join that voice channel")
    rooms.end(talker, { movedTo: channelId, by: who.accountId })
  })

  node.answer(core.voiceDisconnectMember, (args, who) => {
    const { talker } = movable(args, who)
    rooms.end(talker, { reason: 'A moderator disconnected you from voice.', by: who.accountId })
  })

  node.change(core.voiceSetServerState, (args, who) => {
    const { communityId, userId, serverMuted, serverDeafened } = args
    const set = (name: 'muted' | 'deafened', isOn: boolean) => {
      const community = moderated(args, who, name === 'muted' ? 'muteMembers' : 'deafenMembers')
      const next = { muted: false, deafened: false, ...community.get(silenced, userId), [name]: isOn }
      if (next.muted || next.deafened) node.rows.put(communityId, silenced, userId, next)
      else node.rows.remove(communityId, silenced, userId)
      const done = name === 'muted' ? 'mute' : 'deafen'
      node.log(communityId, who.accountId, { action: `server_${isOn ? '' : 'un'}${done}`, memberId: userId })
    }
    if (serverMuted !== undefined) set('muted', serverMuted)
    if (serverDeafened !== undefined) set('deafened', serverDeafened)
  })
}
