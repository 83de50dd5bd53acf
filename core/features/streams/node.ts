/** Who shows what in which call, who watches it, and how much a node takes. */
import { encode } from '../../../src/core_bridge/wire'
import { placeOf } from '../../model/kind'
import { about, channel, member, role } from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import type { Onlooker, Watched } from '../../node/picture_relay'
import { demand, refuse } from '../../node/rules'
import { Stream } from '../../protocol/media'
import { demandCalm, type Talker, type VoiceRooms, voiceRoomsOf } from '../voice/node'
import {
  endStream,
  mayNotShare,
  mayShareIn,
  openPictures,
  type SharedStream,
  sharedStreams,
  shareStream,
  streamOf,
  unwatchStream,
  watchStream,
} from './model'

const mostInRoom = 5
const mostOnNode = 16
const mostWatchers = 50
/** A lost connection is back within this time, or what it showed has ended. */
const awayMs = 10_000

interface RunningStream extends Watched {
  readonly id: number
  readonly from: Viewer
  readonly stream: Stream
  hasVoice: boolean
  readonly watchers: Set<Viewer>
}

/** Somebody in voice, with what they show and watch. */
class Viewer implements Onlooker {
  readonly shown = new Map<number, RunningStream>()
  readonly #watched = new Set<RunningStream>()
  #away: NodeJS.Timeout | undefined

  constructor(
    readonly talker: Talker,
    private readonly streams: Streams,
  ) {}

  get number() {
    return this.talker.number
  }

  get watched() {
    return [...this.#watched]
  }

  /** The sound of a screen goes to those who see it; whoever may not be heard isn't heard there either. */
  watchersOf(stream: number) {
    const isSound = stream === Stream.screenSound
    const shown = this.shown.get(isSound ? Stream.screen : stream)
    if (!shown || !this.streams.mayShare(this.talker)) return []
    if (!isSound) return [...shown.watchers]
    return this.talker.isSilenced ? [] : [...shown.watchers].filter(({ talker }) => talker.mayHear())
  }

  watch(shown: RunningStream) {
    this.#watched.add(shown)
    shown.watchers.add(this)
  }

  unwatch(shown: RunningStream) {
    this.#watched.delete(shown)
    return shown.watchers.delete(this)
  }

  came() {
    clearTimeout(this.#away)
  }

  went() {
    clearTimeout(this.#away)
    this.#away = setTimeout(() => this.streams.endAllOf(this), awayMs).unref()
  }
}

class Streams {
  readonly #viewers = new Map<Talker, Viewer>()
  readonly #shown = new Map<number, RunningStream>()
  #ids = 0

  constructor(
    private readonly node: HomeNode,
    private readonly rooms: VoiceRooms,
  ) {}

  /** The person as somebody who shows and watches, where they talk now. */
  viewer({ accountId, deviceId }: SignedIn) {
    const talker = this.rooms.talkerOf(accountId)
    if (talker?.who.deviceId !== deviceId) return refuse('not in a voice channel')
    const known = this.#viewers.get(talker)
    if (known) return known
    const viewer = new Viewer(talker, this)
    this.#viewers.set(talker, viewer)
    talker.own(() => {
      this.#viewers.delete(talker)
      for (const shown of viewer.watched) this.unwatch(viewer, shown)
      this.endAllOf(viewer)
      this.node.pictures.leave(viewer)
    })
    return viewer
  }

  mayShare({ room, who }: Talker) {
    const { channelId = '' } = placeOf(room)
    const community = this.rooms.communityOf(room)
    return community !== undefined && mayShareIn(community, channelId, who.accountId)
  }

  share(viewer: Viewer, isCamera: boolean, hasVoice: boolean) {
    const stream = streamOf(isCamera)
    const known = viewer.shown.get(stream)
    if (known) known.hasVoice = hasVoice
    const { room } = viewer.talker
    demand(this.mayShare(viewer.talker), mayNotShare(isCamera))
    if (!known) {
      const sharers = new Set(this.#inRoom(room).map(({ from }) => from))
      demand(sharers.has(viewer) || sharers.size < mostInRoom, 'Five people are sharing here already.')
      demand(this.#shown.size < mostOnNode, "This node can't take more streams now. Try again later.")
    }
    const shown = known ?? { id: ++this.#ids, from: viewer, stream, hasVoice, watchers: new Set<Viewer>() }
    viewer.shown.set(stream, shown)
    this.#shown.set(shown.id, shown)
    this.tell(room)
    return shown
  }

  end(shown: RunningStream) {
    if (!this.#shown.delete(shown.id)) return
    const { from, stream, watchers } = shown
    from.shown.delete(stream)
    for (const watcher of [...watchers]) watcher.unwatch(shown)
    this.tell(from.talker.room)
  }

  endAllOf({ shown }: Viewer) {
    for (const one of [...shown.values()]) this.end(one)
  }

  watch(viewer: Viewer, id: number) {
    const shown = this.#shown.get(id)
    if (shown?.from.talker.room !== viewer.talker.room) return refuse('That stream has ended.')
    demand(
      shown.watchers.has(viewer) || shown.watchers.size < mostWatchers,
      'This stream has as many viewers as it can take.',
    )
    const isNew = !shown.watchers.has(viewer)
    viewer.watch(shown)
    this.node.pictures.begin(viewer, shown)
    if (isNew) this.tell(viewer.talker.room)
  }

  unwatch(viewer: Viewer, shown: RunningStream | undefined) {
    if (!shown || !viewer.unwatch(shown)) return
    if (shown.watchers.size === 0) this.node.pictures.tellWatchers(shown.from, shown.stream)
    this.tell(viewer.talker.room)
  }

  /** Whoever may no longer show anything there has to end. */
  review(communityId: string) {
    for (const shown of [...this.#shown.values()]) {
      const { talker } = shown.from
      if (placeOf(talker.room).communityId === communityId && !this.mayShare(talker)) this.end(shown)
    }
  }

  tell(room: string) {
    const content = this.#told(room)
    this.node.news.signal({ number: sharedStreams.number, scope: room, from: '', device: '', content })
  }

  /** A page that opens a channel learns what is shown there; also that nothing is, since it may remember more. */
  signalFor(scope: string) {
    return { number: sharedStreams.number, scope, from: '', device: '', content: this.#told(scope) }
  }

  #inRoom(room: string) {
    return [...this.#shown.values()].filter(({ from }) => from.talker.room === room)
  }

  #told(room: string) {
    const streams = this.#inRoom(room).map(
      ({ id, from, stream, watchers, hasVoice }): SharedStream => ({
        id,
        userId: from.talker.who.accountId,
        device: from.talker.who.deviceId,
        isCamera: stream === Stream.camera,
        viewers: watchers.size,
        hasVoice,
      }),
    )
    return encode(sharedStreams.codec, { streams })
  }
}

export const serveStreams = (node: HomeNode) => {
  const streams = new Streams(node, voiceRoomsOf(node))
  node.news.onOpened((feed, scope) => {
    const { communityId, channelId } = placeOf(scope)
    const community = node.communities.find(communityId)
    if (channelId !== undefined && community?.get(channel, channelId)?.isVoice) feed.signal(streams.signalFor(scope))
  })
  for (const kind of [about, member, role, channel]) {
    node.onCommitted<unknown>(kind, ({ scope }) => streams.review(placeOf(scope).communityId))
  }
  node.answer(openPictures, (_args, who) => ({ ticket: node.pictures.ticketFor(streams.viewer(who)) }))
  node.answer(shareStream, ({ isCamera, hasVoice }, who) => {
    demandCalm(node, who)
    const { id } = streams.share(streams.viewer(who), isCamera, hasVoice)
    return { id }
  })
  node.answer(endStream, ({ isCamera }, who) => {
    const shown = streams.viewer(who).shown.get(streamOf(isCamera))
    if (shown) streams.end(shown)
    return {}
  })
  node.answer(watchStream, ({ id }, who) => {
    demandCalm(node, who)
    streams.watch(streams.viewer(who), id)
    return {}
  })
  node.answer(unwatchStream, ({ id }, who) => {
    const viewer = streams.viewer(who)
    streams.unwatch(
      viewer,
      viewer.watched.find((shown) => shown.id === id),
    )
    return {}
  })
}
