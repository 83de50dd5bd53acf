/** Somebody's time in a voice channel: their sound goes to the others, under a key made for it, and theirs comes in. */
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

/** To one device that asks for the key of what is said. */
const betweenAnswersMs = 1000
const lookEveryMs = 1000
/** What is on its way for longer than so many looks isn't heard. */
const longestOnItsWay = 10
const purpose = 'velwyn voice'
const tagPurpose = 'velwyn voice tags'
/** Everybody has the new key by then. */
const changeKeyAfterMs = 500
/** Whoever comes back from a long sleep doesn't find themselves talking. */
const timeoutMs = 60_000

interface HeardGuest {
  readonly opened: OpenedStreams
  /** Nothing where there is no sound. */
  readonly voice: Voice | undefined
  askedAt: number
}

interface Surroundings {
  readonly session: Session
  readonly place: ChannelPlace
  readonly settings: VoiceSettings
  readonly speakers: Speakers | undefined
  /** Takes the person's place at the node again, after the connection was lost; answers a new ticket for it. */
  enter(): Promise<string>
  guests(): readonly Participant[]
  /** Nobody hears anybody any more, or again. */
  connectionChanged(): void
  /** It is over though the person didn't leave. */
  lost(reason: string): void
}

const newKey = () => ({ secret: randomBytes(32), hearers: new Map<string, Bytes>() }) satisfies StreamKey

export class VoiceConnection extends Owner {
  readonly scope: string
  readonly talking: Talking | undefined
  readonly latency: Latency
  deafened = false
  readonly #link: MediaLink
  readonly #sealed: SealedStream
  /** Whatever else the person sends in this stay, under the same key. */
  readonly #others = new Map<Stream, SealedStream>()
  /** By their devices. */
  readonly #heard = new Map<string, HeardGuest>()
  #heardElsewhere: ReadonlySet<string> = new Set()
  /** Its hearers are the devices that were told of it. */
  #key = newKey()
  /** How far the person's streams had come at each of the last looks. */
  #counts: readonly (readonly number[])[] = Array.from({ length: longestOnItsWay }, () => [])
  #lookedAt = Date.now()
  #connectedAt = Date.now()
  #wasConnected: boolean | undefined
  readonly #answers = new Throttle(this, betweenAnswersMs)

  constructor(
    private readonly around: Surroundings,
    /** Good for the first connection. */
    private ticket: string | undefined,
  ) {
    super()
    const { speakers, settings, place } = around
    this.scope = channelScope(place.community.id, place.channel.channelId)
    this.#link = new MediaLink(
      () => this.#address(),
      (packet) => this.take(packet),
    )
    this.#link.onSilent = () => {
      // the person's place is asked for by that way, which is as dead
      void place.node.check()
      this.onSilent()
    }
    this.own(() => this.#link.close())
    this.#sealed = new SealedStream(Stream.voice, this.#key, (packet) => this.#link.send(packet))
    this.latency = new Latency(() => this.#link.echo())
    this.own(() => this.latency.stop())
    if (speakers) {
      const talking = new Talking(speakers, settings.talking, (packet) => this.#sealed.pass(packet))
      this.talking = talking
      this.own(() => talking.stop())
      // without a microphone people still hear the others, and read why
      talking.open().catch(() => {})
    }
    this.own(() => {
      for (const device of [...this.#heard.keys()]) this.#forget(device)
    })
    this.own(around.session.signals.on(voiceKey, (received) => this.#takeKey(received)))
    this.every(lookEveryMs, () => this.#look())
    this.#tellHearers({ ask: true })
  }

  /** Gets what people send beside their voice, opened. */
  onShown: (guest: Participant, stream: number, content: Bytes) => void = () => {}

  /** The line to the node was found dead. */
  onSilent = () => {}

  /** Seals another stream than the voice. There is one for each in a stay: no number may count twice under a key. */
  sealed(stream: Stream, send: (packet: Packet) => void) {
    const sealed = this.#others.get(stream) ?? new SealedStream(stream, this.#key, send)
    this.#others.set(stream, sealed)
    return sealed
  }

  /** Devices whose people are heard in another way, and would be heard twice. */
  set heardElsewhere(devices: ReadonlySet<string>) {
    this.#heardElsewhere = devices
    this.follow()
  }

  get isConnected() {
    return this.#link.isConnected
  }

  isThere(userId: string) {
    return this.around.guests().some((guest) => guest.userId === userId)
  }

  /** From 0 to 1. */
  levelOf({ device }: Participant) {
    const isSelf = device === this.#ownDevice
    return (isSelf ? this.talking?.level : this.#heard.get(device)?.voice?.level) ?? 0
  }

  /** People came or went, or are to be louder or quieter. */
  follow() {
    const guests = new Map(this.around.guests().map((guest) => [guest.device, guest]))
    for (const [device, { voice }] of [...this.#heard]) {
      const guest = guests.get(device)
      if (!guest) this.#forget(device)
      else if (voice) voice.volume = this.#volumeOf(guest)
    }
    this.#tellHearers()
  }

  get #ownDevice() {
    return this.around.session.account.device.deviceId
  }

  /** The devices of those who are shown in the channel and may be there, whatever the node says. */
  get #hearers() {
    const { community, channel } = this.around.place
    const guests = new Map(this.around.guests().map(({ device, userId }) => [device, userId]))
    const readers = community.readers(channel.channelId)
    return readers.flatMap(({ userId, device }) =>
      guests.get(device.id) === userId && device.id !== this.#ownDevice ? device : [],
    )
  }

  async #address() {
    try {
      const ticket = this.ticket ?? (await this.around.enter())
      this.ticket = undefined
      return this.around.place.node.copy.address.replace(/^http/, 'ws') + mediaPath + ticket
    } catch (error) {
      if (!(error instanceof ConnectionLost)) this.around.lost(messageOf(error))
      throw error
    }
  }

  #look() {
    // the clock goes on while the computer sleeps
    const now = Date.now()
    const hasSlept = now - this.#lookedAt > timeoutMs
    this.#lookedAt = now
    const streams = [this.#sealed, ...this.#others.values()]
    const numbers = Object.values(Stream).map((stream) => streams.find((one) => one.stream === stream)?.number ?? 0)
    this.#counts = [...this.#counts.slice(1), numbers]
    const { isConnected } = this
    if (isConnected) this.#connectedAt = now
    if (this.#wasConnected === !isConnected) this.around.connectionChanged()
    // on the first way there nothing is lost yet
    if (isConnected || this.#wasConnected) this.#wasConnected = isConnected
    if (hasSlept || now - this.#connectedAt > timeoutMs) return this.around.lost('The voice connection was lost.')
    const present = new Set(this.#hearers.map(({ id }) => id))
    if ([...this.#key.hearers.keys()].some((device) => !present.has(device))) this.#changeKey()
    this.#tellHearers()
  }

  /** Nobody hears what is said after they left, though a node passed it on to them. */
  #changeKey() {
    const key = newKey()
    this.#key = key
    this.after(changeKeyAfterMs, () => {
      for (const sealed of [this.#sealed, ...this.#others.values()]) sealed.takeKey(key)
    })
  }

  /** Those who have come since. */
  #tellHearers({ ask = false } = {}) {
    for (const { id } of this.#hearers) if (!this.#key.hearers.has(id)) void this.#tellKey(id, ask)
  }

  async #tellKey(to: string, asks = false) {
    const { session, place } = this.around
    const hearer = this.#hearers.find(({ id }) => id === to)
    if (!hearer) return
    const { secret, hearers } = this.#key
    const tagKey = hearers.get(to) ?? randomBytes(32)
    hearers.set(to, tagKey)
    const key = {
      asks,
      from: this.#counts[0] ?? [],
      tagPlace: [...hearers.keys()].indexOf(to),
      secret: await sealTo([hearer], secret, purpose),
      tagKey: await sealTo([hearer], tagKey, tagPurpose),
    }
    await session.signals.send(place.node, voiceKey, this.scope, key, to)
  }

  async #takeKey({
    node,
    scope,
    from,
    device,
    value: { secret, asks, from: numbers, tagKey, tagPlace },
  }: Received<Value<typeof voiceKey.codec>>) {
    if (node !== this.around.place.node || scope !== this.scope) return
    const guest = this.around.guests().find((one) => one.device === device && one.userId === from)
    if (!guest || device === this.#ownDevice) return
    if (asks) this.#answers.ask(device, () => this.#tellKey(device))
    const { deviceId, receiver } = this.around.session.account.device
    const own = { id: deviceId, receiver }
    const opened = await openSealedTo(own, secret, purpose)
    const key = await openSealedTo(own, tagKey, tagPurpose)
    const check = key && { key, place: tagPlace }
    if (opened?.length === 32 && !this.ended) this.#hearing(guest).opened.takeKey(opened, numbers, check)
  }

  #volumeOf({ device, userId }: Participant) {
    return this.#heardElsewhere.has(device) ? 0 : this.around.settings.volumeOf(userId)
  }

  #hearing(guest: Participant) {
    const { device } = guest
    const known = this.#heard.get(device)
    if (known) return known
    const { speakers } = this.around
    const voice = speakers && new Voice(speakers)
    if (voice) voice.volume = this.#volumeOf(guest)
    const play = (stream: number, content: Bytes) => {
      if (stream !== Stream.voice) this.#show(device, stream, content)
      else if (!this.deafened) voice?.play(content)
    }
    const heard: HeardGuest = { opened: new OpenedStreams(play, () => this.#ask(device)), voice, askedAt: 0 }
    this.#heard.set(device, heard)
    return heard
  }

  /** Their key hasn't come, or they have a new one. */
  #ask(device: string) {
    const heard = this.#heard.get(device)
    const now = performance.now()
    if (!heard || now - heard.askedAt < lookEveryMs) return
    heard.askedAt = now
    void this.#tellKey(device, true)
  }

  /** Opens a packet, from whichever socket it came. */
  take(packet: PassedPacket) {
    const guest = this.around.guests().find(({ seat }) => seat === packet.from)
    if (guest) this.#hearing(guest).opened.take(packet)
  }

  #show(device: string, stream: number, content: Bytes) {
    const guest = this.around.guests().find((one) => one.device === device)
    if (guest) this.onShown(guest, stream, content)
  }

  #forget(device: string) {
    this.#heard.get(device)?.voice?.close()
    this.#heard.delete(device)
  }
}
