/** Keeps track of the streams in calls and who watches them, and limits how many a node has. */
import { randomInt } from 'node:crypto'
import { parseScope } from '../../model/kind'
import { about, channel, member, role } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import type { PageFeed } from '../../node/page_feed'
import { demand, refuse } from '../../node/rules'
import { Stream } from '../../protocol/media'
import { saidByNode } from '../../protocol/signals'
import { limitVoiceChanges, type Talker, type VoiceChannels, voiceRoomsOf, whoTalks } from '../voice/node'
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

const mostSharersInRoom = 5
const mostStreamsOnNode = 16
const mostWatchers = 50

interface RunningStream {
  readonly id: number
  readonly sharer: Talker
  readonly stream: typeof Stream.camera | typeof Stream.screen
  /** Its sound contains the sharer's voice: pages of earlier versions could put it there. */
  hasVoice: boolean
  readonly watchers: Set<Talker>
}

class Streams {
  readonly #running = new Map<number, RunningStream>()
  /** Begins at random: otherwise pages could take a stream for one that they knew before the node's restart. */
  #ids = randomInt(2 ** 31)

  constructor(
    private readonly node: HomeNode,
    private readonly rooms: VoiceChannels,
  ) {
    rooms.onLeft((talker) => {
      this.endAllOf(talker)
      for (const { id } of this.#in(talker.room)) this.unwatch(talker, id)
    })
  }

  /** A ticket for the connection on which somebody's pictures pass. If it ends for good, so do their streams. */
  ticketFor(talker: Talker) {
    return this.node.relay.ticketFor('pictures', talker.seat, () => this.endAllOf(talker))
  }

  mayShare({ room, userId }: Talker) {
    const { communityId, channelId = '' } = parseScope(room)
    const community = this.node.communities.find(communityId)
    return community !== undefined && mayShareIn(community, channelId, userId, Date.now())
  }

  runningOf(talker: Talker, isCamera: boolean) {
    return this.#in(talker.room).find(({ sharer, stream }) => sharer === talker && stream === streamOf(isCamera))
  }

  share(talker: Talker, isCamera: boolean, hasVoice: boolean) {
    const existing = this.runningOf(talker, isCamera)
    const { room } = talker
    demand(this.mayShare(talker), mayNotShare(isCamera))
    if (!existing) {
      const sharers = new Set(this.#in(room).map(({ sharer }) => sharer))
      demand(sharers.has(talker) || sharers.size < mostSharersInRoom, 'Five people are sharing here already.')
      if (this.#running.size >= mostStreamsOnNode) this.#makeRoom(talker)
    }
    const running = existing ?? {
      id: ++this.#ids,
      sharer: talker,
      stream: streamOf(isCamera),
      hasVoice,
      watchers: new Set<Talker>(),
    }
    running.hasVoice = hasVoice
    // `flowsAmong` reads these, to decide who gets the stream
    talker.watchers.set(running.stream, running.watchers)
    this.#running.set(running.id, running)
    this.tell(room)
    return running
  }

  /** Ends the latest stream of the address that has most of them. Fails if the address of the new stream has almost as many. */
  #makeRoom({ who }: Talker) {
    const streamsFrom = (address: string) =>
      [...this.#running.values()].filter(({ sharer }) => sharer.who.from === address)
    const addresses = new Set([...this.#running.values()].map(({ sharer }) => sharer.who.from))
    const [most = []] = [...addresses].map(streamsFrom).sort((one, other) => other.length - one.length)
    const latest = most.at(-1)
    if (!latest || most.length <= streamsFrom(who.from).length + 1) {
      return refuse("This node can't take more streams now. Try again later.")
    }
    this.end(latest)
  }

  end(running: RunningStream) {
    if (!this.#running.delete(running.id)) return
    const { sharer, stream } = running
    sharer.watchers.delete(stream)
    this.tell(sharer.room)
  }

  endAllOf(talker: Talker) {
    for (const one of this.#in(talker.room)) if (one.sharer === talker) this.end(one)
  }

  watch(talker: Talker, id: number) {
    const running = this.#running.get(id)
    if (running?.sharer.room !== talker.room) return refuse('That stream has ended.')
    const { watchers, sharer, stream } = running
    const isNew = !watchers.has(talker)
    demand(!isNew || watchers.size < mostWatchers, 'This stream has as many viewers as it can take.')
    watchers.add(talker)
    if (isNew) this.tell(talker.room)
    this.node.relay.watch(talker.seat, sharer.seat, stream)
  }

  unwatch(talker: Talker, id: number) {
    if (this.#running.get(id)?.watchers.delete(talker)) this.tell(talker.room)
  }

  /** The rights in a community have changed: ends the streams of people who may no longer share. */
  review(communityId: string) {
    for (const running of [...this.#running.values()]) {
      if (parseScope(running.sharer.room).communityId === communityId && !this.mayShare(running.sharer))
        this.end(running)
    }
  }

  /** Tells pages which streams a channel has, and the relay who watches them. */
  tell(room: string) {
    this.node.news.signalLatest(room, sharedStreams.number, () => this.#signalFor(room))
    this.rooms.tellRelay(room)
  }

  /**
   * Tells a page that opens a channel which streams it has. This is also sent if there are none, since the page may remember
   * some that have ended.
   */
  sendListTo(feed: PageFeed, scope: string) {
    if (this.rooms.isRoom(scope)) feed.signal(this.#signalFor(scope))
  }

  #in(room: string) {
    return [...this.#running.values()].filter(({ sharer }) => sharer.room === room)
  }

  #signalFor(room: string) {
    const streams = this.#in(room).map(
      ({ id, sharer, stream, watchers, hasVoice }): SharedStream => ({
        id,
        userId: sharer.userId,
        device: sharer.who.deviceId,
        isCamera: stream === Stream.camera,
        viewers: watchers.size,
        hasVoice,
      }),
    )
    return saidByNode(sharedStreams, room, { streams })
  }
}

export const serveStreams = (node: HomeNode) => {
  const streams = new Streams(node, voiceRoomsOf(node))
  node.news.onOpened((feed, scope) => streams.sendListTo(feed, scope))
  for (const kind of [about, member, role, channel]) {
    node.onCommitted<unknown>(kind, ({ scope }) => streams.review(parseScope(scope).communityId))
  }
  node.answer(openPictures, whoTalks, (_args, talker) => ({ ticket: streams.ticketFor(talker) }))
  node.answer(shareStream, whoTalks, ({ isCamera, hasVoice }, talker, who) => {
    limitVoiceChanges(node, who)
    const { id } = streams.share(talker, isCamera, hasVoice)
    return { id }
  })
  node.answer(endStream, whoTalks, ({ isCamera }, talker) => {
    const running = streams.runningOf(talker, isCamera)
    if (running) streams.end(running)
    return {}
  })
  node.answer(watchStream, whoTalks, ({ id }, talker, who) => {
    limitVoiceChanges(node, who)
    streams.watch(talker, id)
    return {}
  })
  node.answer(unwatchStream, whoTalks, ({ id }, talker) => {
    streams.unwatch(talker, id)
    return {}
  })
}
