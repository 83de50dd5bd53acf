/** Keeps track of who is in which voice channel, tells pages and the relay about it, and serves moderation in voice. */
import * as core from '../../../src/core_bridge/core'
import type { Refusal } from '../../../src/core_bridge/native_core'
import { part } from '../../../src/platform/part'
import { ChannelRight, type Community, isInTimeout, mayInChannel, type Permission } from '../../model/community'
import { parseScope } from '../../model/kind'
import { about, awayChannel, channel, member, profile, role } from '../../model/rows'
import { minuteMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import {
  anybody,
  type Guard,
  members,
  type OfMember,
  type OtherMember,
  whoMayActOn,
  whoSeesChannel,
} from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import type { PageFeed } from '../../node/page_feed'
import { demand, refuse } from '../../node/rules'
import type { Stream } from '../../protocol/media'
import { saidByNode } from '../../protocol/signals'
import { flowsAmong, type SeatedPerson } from './audience'
import { enterVoice, leaveVoice, type Participant, showVoiceState, silenced, voiceEnded, voiceRoom } from './model'

const mostInRoom = 50
/** Limited, since everybody who sees the channel is told of each change. */
const changesAMinute = 120
const checkEveryMs = 1000

/** A person in a voice channel, with one of their devices. */
export class Talker implements SeatedPerson {
  muted = false
  deafened = false
  readonly watchers = new Map<Stream, Set<Talker>>()

  constructor(
    readonly who: SignedIn,
    /** The scope of the voice channel. */
    readonly room: string,
    /** Tells the others who has sent a packet. */
    readonly seat: number,
  ) {}

  get userId() {
    return this.who.accountId
  }

  get participant(): Participant {
    const { who, seat, muted, deafened } = this
    return { userId: who.accountId, device: who.deviceId, seat, muted, deafened }
  }
}

export class VoiceChannels {
  readonly #rooms = new Map<string, Set<Talker>>()
  /** By account: a person is in one voice channel at a time. */
  readonly #talkers = new Map<string, Talker>()
  /** `community.version` at the last review. */
  readonly #reviewed = new WeakMap<Community, number>()
  /** Rooms with somebody in a timeout. No row changes when it ends, so these rooms are checked regularly. */
  readonly #withTimeouts = new Set<string>()
  readonly #onLeft: ((talker: Talker) => void)[] = []
  #seats = 0

  constructor(private readonly node: HomeNode) {
    setInterval(() => {
      for (const room of this.#withTimeouts) this.tellRelay(room)
    }, checkEveryMs).unref()
  }

  /** Calls `act` when somebody has left a voice channel, for whatever reason. */
  onLeft(act: (talker: Talker) => void) {
    this.#onLeft.push(act)
  }

  talkerOf(accountId: string) {
    return this.#talkers.get(accountId)
  }

  enter(who: SignedIn, room: string) {
    const existing = this.#talkers.get(who.accountId)
    if (existing?.room === room && existing.who.deviceId === who.deviceId) return existing
    const others = this.#in(room).filter((talker) => talker !== existing)
    demand(others.length < mostInRoom, 'the voice channel is full')
    if (existing && existing.who.deviceId !== who.deviceId) this.end(existing)
    else if (existing) this.leave(existing)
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
    for (const act of this.#onLeft) act(talker)
    this.tellAll(talker.room)
  }

  /** A ticket for the person's sound connection. If that connection ends for good, they leave the channel. */
  ticketFor(talker: Talker) {
    return this.node.relay.ticketFor('sound', talker.seat, () => this.leave(talker))
  }

  /** Removes somebody from a voice channel, and tells their page why. */
  end(
    talker: Talker,
    { reason = '', movedTo = '', by = '' }: { reason?: Refusal | ''; movedTo?: string; by?: string } = {},
  ) {
    const { room, who } = talker
    // sent to the account's own scope, since people who were removed get no signals of the channel any more
    this.node.news.signal(saidByNode(voiceEnded, who.accountId, { room, reason, movedTo, by }), who.deviceId)
    this.leave(talker)
  }

  /**
   * Something has changed in a community: removes people and devices that may no longer be in its voice channels, and tells the
   * relay who may still be heard.
   */
  review(communityId: string) {
    const community = this.node.communities.find(communityId)
    // one commit may change a hundred channels, and calls this for each
    if (community && this.#reviewed.get(community) === community.version) return
    if (community) this.#reviewed.set(community, community.version)
    for (const room of [...this.#rooms.keys()]) {
      const { communityId: there, channelId = '' } = parseScope(room)
      if (there !== communityId) continue
      for (const talker of this.#in(room)) {
        const { accountId, deviceId } = talker.who
        const mayStay =
          community?.isReader(channelId, accountId, deviceId) &&
          mayInChannel(community, channelId, accountId, ChannelRight.connect)
        if (!community) this.end(talker, { reason: 'the owner deleted this community' })
        else if (!community.get(member, accountId)) this.end(talker, { reason: 'no longer a member' })
        else if (!mayStay) this.end(talker, { reason: "you can't join this voice channel" })
        // the community has moved: the person's page enters the same channel at the new node
        else if (community.about?.keptBy) this.end(talker, { movedTo: channelId })
      }
      this.tellRelay(room)
    }
  }

  /** Tells pages who is in a room, and the relay who receives which streams. */
  tellAll(room: string) {
    this.node.news.signalLatest(room, voiceRoom.number, () => saidByNode(voiceRoom, room, this.#listOf(room)))
    this.tellRelay(room)
  }

  tellRelay(room: string) {
    const { communityId, channelId = '' } = parseScope(room)
    const community = this.node.communities.find(communityId)
    const talkers = this.#in(room)
    // the same time for both: if a timeout ended in between, the relay would never be told
    const now = Date.now()
    const flows = community ? flowsAmong(community, channelId, talkers, now) : []
    if (community && talkers.some(({ userId }) => isInTimeout(community, userId, now))) this.#withTimeouts.add(room)
    else this.#withTimeouts.delete(room)
    this.node.relay.updateCall({ room, seats: talkers.map(({ seat }) => seat), flows })
  }

  /** Tells a page that opens a channel who is in it. This is also sent if nobody is, since the page may remember others. */
  sendListTo(feed: PageFeed, scope: string) {
    if (this.isRoom(scope)) feed.signal(saidByNode(voiceRoom, scope, this.#listOf(scope)))
  }

  isRoom(scope: string) {
    const { communityId, channelId = '' } = parseScope(scope)
    return this.node.communities.find(communityId)?.get(channel, channelId)?.isVoice === true
  }

  #listOf(room: string) {
    return { participants: this.#in(room).map(({ participant }) => participant) }
  }

  #in(room: string) {
    return [...(this.#rooms.get(room) ?? [])]
  }
}

/** Limits how often a person changes what all others are told of. */
export const limitVoiceChanges = ({ rates }: HomeNode, { accountId }: SignedIn) =>
  rates.demand(`${accountId} voice`, changesAMinute, minuteMs, 'too many changes; wait a moment')

export const voiceRoomsOf = part((node: HomeNode) => new VoiceChannels(node))

const demandMayConnect = (community: Community, channelId: string, accountId: string, refusal: Refusal) => {
  demand(community.get(channel, channelId)?.isVoice === true, 'not a voice channel')
  demand(mayInChannel(community, channelId, accountId, ChannelRight.connect), refusal)
}

/** Lets in a device that is in a voice channel. */
export const whoTalks: Guard<object, Talker> = (node, _asked, who) => {
  const talker = voiceRoomsOf(node).talkerOf(who.accountId)
  return talker?.who.deviceId === who.deviceId ? talker : refuse('not in a voice channel')
}

/** Lets in members who may use `permission` on another member in voice. */
const whoModerates =
  (permission: Permission): Guard<OfMember, OtherMember> =>
  (node, asked, who) => {
    const { community } = members(node, asked, who)
    demand(community.about?.kind === 'community', 'voice moderation is for communities')
    return whoMayActOn(permission)(node, asked, who)
  }

interface Silencing extends OfMember {
  readonly serverMuted?: boolean | undefined
  readonly serverDeafened?: boolean | undefined
}

const whoMaySilence: Guard<Silencing, OtherMember> = (node, asked, who) => {
  const { serverMuted, serverDeafened } = asked
  // whoever changes both needs both permissions
  if (serverMuted !== undefined && serverDeafened !== undefined) whoModerates('muteMembers')(node, asked, who)
  return whoModerates(serverDeafened === undefined ? 'muteMembers' : 'deafenMembers')(node, asked, who)
}

/** Lets in members who may move or disconnect another member, who has to be in a voice channel. */
const whoMayMove: Guard<OfMember, OtherMember & { readonly talker: Talker }> = (node, asked, who) => {
  const other = whoModerates('moveMembers')(node, asked, who)
  const talker = voiceRoomsOf(node).talkerOf(other.userId)
  const isThere = talker && parseScope(talker.room).communityId === other.community.id
  return isThere ? { ...other, talker } : refuse('not in a voice channel')
}

export const serveVoice = (node: HomeNode) => {
  const rooms = voiceRoomsOf(node)
  node.news.onOpened((feed, scope) => rooms.sendListTo(feed, scope))
  for (const kind of [about, member, role, channel, profile, silenced, awayChannel]) {
    node.onCommitted<unknown>(kind, ({ scope }) => rooms.review(parseScope(scope).communityId))
  }

  node.answer(enterVoice, whoSeesChannel, ({ muted, deafened }, { community, channelId, scope }, who) => {
    limitVoiceChanges(node, who)
    demandMayConnect(community, channelId, who.accountId, "you can't join this voice channel")
    const talker = rooms.enter(who, scope)
    Object.assign(talker, { muted, deafened })
    rooms.tellAll(talker.room)
    return { ticket: rooms.ticketFor(talker), seat: talker.seat }
  })

  node.answer(leaveVoice, anybody, (_args, who) => {
    const talker = rooms.talkerOf(who.accountId)
    if (talker?.who.deviceId === who.deviceId) rooms.leave(talker)
    return {}
  })

  node.answer(showVoiceState, whoTalks, ({ muted, deafened }, talker, who) => {
    limitVoiceChanges(node, who)
    Object.assign(talker, { muted, deafened })
    rooms.tellAll(talker.room)
    return {}
  })

  node.answer(core.voiceMoveMember, whoMayMove, ({ channelId }, { community, userId, talker }, who) => {
    const { scope } = whoSeesChannel(node, { communityId: community.id, channelId }, who)
    demand(talker.room !== scope, 'already in that voice channel')
    demandMayConnect(community, channelId, who.accountId, "you can't join that voice channel")
    demandMayConnect(community, channelId, userId, "they can't join that voice channel")
    rooms.end(talker, { movedTo: channelId, by: who.accountId })
  })

  node.answer(core.voiceDisconnectMember, whoMayMove, (_args, { talker }, who) =>
    rooms.end(talker, { reason: 'A moderator disconnected you from voice.', by: who.accountId }),
  )

  node.change(core.voiceSetServerState, whoMaySilence, (args, { community, userId }, who) => {
    const { serverMuted, serverDeafened } = args
    const set = (name: 'muted' | 'deafened', isOn: boolean) => {
      const next = { muted: false, deafened: false, ...community.get(silenced, userId), [name]: isOn }
      if (next.muted || next.deafened) node.rows.put(community.id, silenced, userId, next)
      else node.rows.remove(community.id, silenced, userId)
      const done = name === 'muted' ? 'mute' : 'deafen'
      node.log(community.id, who.accountId, { action: `server_${isOn ? '' : 'un'}${done}`, memberId: userId })
    }
    if (serverMuted !== undefined) set('muted', serverMuted)
    if (serverDeafened !== undefined) set('deafened', serverDeafened)
  })
}
