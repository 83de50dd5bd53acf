/**
 * The person's connection to a voice channel. Sends their sound to the others, encrypted with a key that is made for this
 * connection, and plays what the others send.
 */
import { ConnectionLost } from '../../../src/core_bridge/link'
import { messageOf } from '../../../src/core_bridge/native_core'
import type { Value } from '../../../src/core_bridge/wire'
import { Owner } from '../../../src/platform/owner'
import { type Bytes, randomBytes } from '../../model/keys'
import { channelScope } from '../../model/kind'
import { openSealedTo, sealTo } from '../../model/sealed_to'
import { Latency } from '../../page/media/latency'
import { MediaLink } from '../../page/media/media_link'
import { OpenedStreams, SealedStream, type StreamKey } from '../../page/media/sealed_stream'
import type { Speakers } from '../../page/media/speakers'
import { Talking } from '../../page/media/talking'
import { Voice } from '../../page/media/voice'
import type { ChannelPlace, Session } from '../../page/session'
import type { Received } from '../../page/signals'
import { Throttle } from '../../page/throttle'
import { mediaPath, type Packet, type PassedPacket, Stream } from '../../protocol/media'
import { type Participant, voiceKey } from './model'
import type { VoiceSettings } from './settings'

/** Least time between two answers to a device that asks for the key. */
const betweenAnswersMs = 1000
const checkEveryMs = 1000
/**
 * At each check one of the others is sent the key again, in turn. So everybody gets it once a minute, since a channel has room
 * for 50 people: otherwise they couldn't play the first syllable after a long silence (`sealed_stream.ts`). Sending it to all
 * at once would hold up speech on a slow line.
 */
const checksARound = 50
/** Packets that take longer than this many checks are refused by the others, so that nobody can replay them. */
const mostChecksOnTheWay = 10
const keyPurpose = 'velwyn voice'
/** Packets have a tag for each hearer, which proves who sent them (`sealed_stream.ts`). */
const tagPurpose = 'velwyn voice tags'
/** A new key is used after this time, when all others should have it. */
const changeKeyAfterMs = 500
/**
 * After this long without a connection, or with the computer asleep, the person leaves the channel: they mustn't be heard
 * without knowing it.
 */
const timeoutMs = 60_000

interface IncomingStreams {
  readonly opened: OpenedStreams
  /** Undefined if sound isn't available. */
  readonly voice: Voice | undefined
}

interface VoiceContext {
  readonly session: Session
  readonly place: ChannelPlace
  readonly settings: VoiceSettings
  readonly speakers: Speakers | undefined
  /** Enters the channel again after the connection was lost. */
  newTicket(): Promise<string>
  participants(): readonly Participant[]
  /** The connection was lost, or is back. */
  connectionChanged(): void
  /** The connection has ended though the person didn't leave. */
  lost(reason: string): void
}

const newKey = () => ({ secret: randomBytes(32), hearers: new Map<string, Bytes>() }) satisfies StreamKey

export class VoiceConnection extends Owner {
  readonly scope: string
  readonly talking: Talking | undefined
  readonly latency: Latency
  deafened = false
  readonly #link: MediaLink
  readonly #sealedVoice: SealedStream
  /** The person's other streams, encrypted with the same key. */
  readonly #otherStreams = new Map<Stream, SealedStream>()
  /** What the others send, by device. */
  readonly #incoming = new Map<string, IncomingStreams>()
  /**
   * When each device was last asked for its key. Devices that have left aren't forgotten, or a node could let one leave and
   * return all the time: each question also confirms this page's own key, which has to stay rare (`sealed_stream.ts`).
   */
  readonly #askedAt = new Map<string, number>()
  #heardElsewhere: ReadonlySet<string> = new Set()
  /** Its `hearers` are the devices that have been sent the key. */
  #key = newKey()
  /** The packet numbers of the person's streams at each of the last checks. */
  #latestNumbers: readonly (readonly number[])[] = Array.from({ length: mostChecksOnTheWay }, () => [])
  #checks = 0
  #checkedAt = Date.now()
  #connectedAt = Date.now()
  /** At the last check. Undefined until the first connection, before which nothing can be lost. */
  #wasConnected: boolean | undefined
  readonly #answerThrottle = new Throttle(this, betweenAnswersMs)

  constructor(
    private readonly context: VoiceContext,
    /** For the first connection only. */
    private ticket: string | undefined,
  ) {
    super()
    const { speakers, settings, place } = context
    this.scope = channelScope(place.community.id, place.channel.channelId)
    this.#link = new MediaLink(
      () => this.#address(),
      (packet) => this.handle(packet),
    )
    this.#link.onSilent = () => {
      // reconnecting needs the page's main connection to the node, which is probably dead too
      void place.node.check()
      this.onSilent()
    }
    this.own(() => this.#link.close())
    this.#sealedVoice = new SealedStream(Stream.voice, this.#key, (packet) => this.#link.send(packet))
    this.latency = new Latency(() => this.#link.echo())
    this.own(() => this.latency.stop())
    if (speakers) {
      const talking = new Talking(speakers, settings.talking, (packet) => this.#sealedVoice.pass(packet))
      this.talking = talking
      this.own(() => talking.stop())
      // without a microphone the person still hears the others, and the application says what is wrong
      talking.open().catch(() => {})
    }
    this.own(() => {
      for (const device of [...this.#incoming.keys()]) this.#forget(device)
    })
    const { signals } = context.session
    // invisible people are seen in a call too
    signals.shownIn.add(this.scope)
    this.own(() => signals.shownIn.delete(this.scope))
    this.own(signals.on(voiceKey, (received) => this.#takeKey(received)))
    this.every(checkEveryMs, () => this.#checkConnection())
    this.#sendMissingKeys({ asks: true })
  }

  /** Called with what the others send beside their voice, decrypted. */
  onStreamContent: (participant: Participant, stream: number, content: Bytes) => void = () => {}

  /** Called when the node no longer answers on the sound connection. */
  onSilent = () => {}

  /**
   * Encrypts a stream other than the voice. There is one `SealedStream` for each, since no packet number may be used twice with
   * the same key.
   */
  sealedStreamOf(stream: Stream, send: (packet: Packet) => void) {
    const sealed = this.#otherStreams.get(stream) ?? new SealedStream(stream, this.#key, send)
    this.#otherStreams.set(stream, sealed)
    return sealed
  }

  /**
   * Devices whose voices are already in the sound of a stream that is watched. They are muted here, or they would be heard
   * twice.
   */
  set heardElsewhere(devices: ReadonlySet<string>) {
    this.#heardElsewhere = devices
    this.updateParticipants()
  }

  get isConnected() {
    return this.#link.isConnected
  }

  isThere(userId: string) {
    return this.context.participants().some((participant) => participant.userId === userId)
  }

  /** How loud a person speaks now, from 0 to 1. */
  levelOf({ device }: Participant) {
    const isSelf = device === this.#ownDevice
    return (isSelf ? this.talking?.level : this.#incoming.get(device)?.voice?.level) ?? 0
  }

  /** People have come or gone, or a volume has changed. */
  updateParticipants() {
    const participants = new Map(this.context.participants().map((participant) => [participant.device, participant]))
    for (const [device, { voice }] of [...this.#incoming]) {
      const participant = participants.get(device)
      if (!participant) this.#forget(device)
      else if (voice) voice.volume = this.#volumeOf(participant)
    }
    this.#sendMissingKeys()
  }

  get #ownDevice() {
    return this.context.session.account.device.deviceId
  }

  /**
   * The devices that get the key. The node has to list them in the channel, and by this page's copy they must be allowed there.
   */
  get #hearers() {
    const { community, channel } = this.context.place
    const participants = new Map(this.context.participants().map(({ device, userId }) => [device, userId]))
    const readers = community.readers(channel.channelId)
    return readers.flatMap(({ userId, device }) =>
      participants.get(device.id) === userId && device.id !== this.#ownDevice ? device : [],
    )
  }

  async #address() {
    try {
      const ticket = this.ticket ?? (await this.context.newTicket())
      this.ticket = undefined
      return this.context.place.node.copy.address.replace(/^http/, 'ws') + mediaPath + ticket
    } catch (error) {
      if (!(error instanceof ConnectionLost)) this.context.lost(messageOf(error))
      throw error
    }
  }

  #checkConnection() {
    // `Date.now()` goes on while the computer sleeps
    const now = Date.now()
    const hasSlept = now - this.#checkedAt > timeoutMs
    this.#checkedAt = now
    const streams = [this.#sealedVoice, ...this.#otherStreams.values()]
    const numbers = Object.values(Stream).map((stream) => streams.find((one) => one.stream === stream)?.number ?? 0)
    this.#latestNumbers = [...this.#latestNumbers.slice(1), numbers]
    const { isConnected } = this
    if (isConnected) this.#connectedAt = now
    if (this.#wasConnected !== undefined && this.#wasConnected !== isConnected) this.context.connectionChanged()
    if (isConnected || this.#wasConnected) this.#wasConnected = isConnected
    if (hasSlept || now - this.#connectedAt > timeoutMs) return this.context.lost('The voice connection was lost.')
    const present = new Set(this.#hearers.map(({ id }) => id))
    if ([...this.#key.hearers.keys()].some((device) => !present.has(device))) this.#changeKey()
    this.#sendMissingKeys()
    const next = this.#hearers[this.#checks++ % checksARound]
    if (next) void this.#sendKeyTo(next.id)
  }

  /**
   * Somebody has left: makes a new key. They can't decrypt what is said from now on, even if the node still sends it to them.
   */
  #changeKey() {
    const key = newKey()
    this.#key = key
    this.after(changeKeyAfterMs, () => {
      for (const sealed of [this.#sealedVoice, ...this.#otherStreams.values()]) sealed.takeKey(key)
    })
  }

  /** Sends the key to devices that don't have it yet. */
  #sendMissingKeys({ asks = false } = {}) {
    for (const { id } of this.#hearers) if (!this.#key.hearers.has(id)) void this.#sendKeyTo(id, { asks })
  }

  /** Sends this connection's key to a device. `asks` also asks for that device's key. */
  async #sendKeyTo(to: string, { asks = false } = {}) {
    const { session, place } = this.context
    const hearer = this.#hearers.find(({ id }) => id === to)
    if (!hearer) return
    const { secret, hearers } = this.#key
    const tagKey = hearers.get(to) ?? randomBytes(32)
    hearers.set(to, tagKey)
    const key = {
      asks,
      from: this.#latestNumbers[0] ?? [],
      tagPlace: [...hearers.keys()].indexOf(to),
      secret: await sealTo([hearer], secret, keyPurpose),
      tagKey: await sealTo([hearer], tagKey, tagPurpose),
    }
    await session.signals.send(place.node, voiceKey, this.scope, key, to)
  }

  async #takeKey({
    node,
    scope,
    from: userId,
    device,
    value: { secret, asks, from: numbers, tagKey, tagPlace },
  }: Received<Value<typeof voiceKey.codec>>) {
    if (node !== this.context.place.node || scope !== this.scope) return
    const participant = this.context.participants().find((one) => one.device === device && one.userId === userId)
    if (!participant || device === this.#ownDevice) return
    if (asks) this.#answerThrottle.run(device, () => this.#sendKeyTo(device))
    const { deviceId, receiver } = this.context.session.account.device
    const own = { id: deviceId, receiver }
    const opened = await openSealedTo(own, secret, keyPurpose)
    const key = await openSealedTo(own, tagKey, tagPurpose)
    const tagCheck = key && { key, position: tagPlace }
    if (opened?.length === 32 && !this.ended) this.#streamsFrom(participant).opened.takeKey(opened, numbers, tagCheck)
  }

  #volumeOf({ device, userId }: Participant) {
    return this.#heardElsewhere.has(device) ? 0 : this.context.settings.volumeOf(userId)
  }

  #streamsFrom(participant: Participant) {
    const { device } = participant
    const existing = this.#incoming.get(device)
    if (existing) return existing
    const { speakers } = this.context
    const voice = speakers && new Voice(speakers)
    if (voice) voice.volume = this.#volumeOf(participant)
    const play = (stream: number, content: Bytes) => {
      if (stream !== Stream.voice) this.#show(device, stream, content)
      else if (!this.deafened) voice?.play(content)
    }
    const incoming: IncomingStreams = { opened: new OpenedStreams(play, () => this.#ask(device)), voice }
    this.#incoming.set(device, incoming)
    return incoming
  }

  /** Asks a device for its key, since its packets can't be decrypted. */
  #ask(device: string) {
    const now = performance.now()
    if (now - (this.#askedAt.get(device) ?? Number.NEGATIVE_INFINITY) < checkEveryMs) return
    this.#askedAt.set(device, now)
    void this.#sendKeyTo(device, { asks: true })
  }

  /** Decrypts a packet, from the sound or the picture connection. */
  handle(packet: PassedPacket) {
    const participant = this.context.participants().find(({ seat }) => seat === packet.from)
    if (participant) this.#streamsFrom(participant).opened.handle(packet)
  }

  #show(device: string, stream: number, content: Bytes) {
    const participant = this.context.participants().find((one) => one.device === device)
    if (participant) this.onStreamContent(participant, stream, content)
  }

  #forget(device: string) {
    this.#incoming.get(device)?.voice?.close()
    this.#incoming.delete(device)
  }
}
