/** Sends and receives the pictures of one voice connection: the person's own cameras and screens, and those that they watch. */
import type { StreamView } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { Owner } from '../../../src/platform/owner'
import { fillTexture } from '../../../src/platform/textures'
import type { Bytes } from '../../model/keys'
import { Filming } from '../../page/media/filming'
import { MediaLink } from '../../page/media/media_link'
import type { Quality } from '../../page/media/pace'
import { cameraPixels, screenPixels } from '../../page/media/picture_format'
import { ReceivedPictures } from '../../page/media/received_pictures'
import type { Speakers } from '../../page/media/speakers'
import { Voice } from '../../page/media/voice'
import type { ChannelPlace, Session } from '../../page/session'
import { LineRoom } from '../../protocol/line_room'
import { fromNode, type Packet, type PassedPacket, picturesPath, Stream } from '../../protocol/media'
import { equipmentOf } from '../voice/equipment'
import type { Participant } from '../voice/model'
import type { VoiceConnection } from '../voice/voice_connection'
import {
  endStream,
  mayNotShare,
  mayShareIn,
  openPictures,
  type SharedStream,
  shareStream,
  streamOf,
  unwatchStream,
  watchStream,
} from './model'
import { streamListOf } from './stream_list'
import { streamVolumeOf } from './volumes'

/** With more unsent bytes than this, new pictures aren't encoded. On most lines that is over a quarter of a second. */
const mostBehind = 256 * 1024
/** With more than this, encoded pictures are lost. The limit is high, because the next ones can't be shown without them. */
const mostUnsent = 16 * 1024 ** 2
const askAgainMs = 2000
/** Views have textures of their own. */
const noTexture = -1
/** After a restart of the node, pages tell it of their streams again within this time. */
const announcedAgainMs = 8000
const lost = 'The stream connection was lost.'

/** Whether this person may share a camera or screen in a channel now. */
export const mayShareAt = (session: Session, { community, channel }: ChannelPlace) =>
  mayShareIn(community, channel.channelId, session.me, session.now(community.id))

/** Another person's camera or screen that is watched here. */
class Watching extends Owner {
  readonly pictures: ReceivedPictures
  readonly voice: Voice | undefined

  constructor(
    readonly stream: SharedStream,
    speakers: Speakers | undefined,
    askForKeyPicture: () => void,
  ) {
    super()
    this.pictures = new ReceivedPictures(askForKeyPicture, stream.isCamera ? cameraPixels : screenPixels)
    this.own(() => this.pictures.dispose())
    if (speakers && !stream.isCamera) {
      const voice = new Voice(speakers)
      this.voice = voice
      this.own(() => voice.close())
    }
  }
}

export class Pictures extends Owner {
  /** Own streams that the node has in its list. */
  readonly #listed = new WeakSet<Filming>()
  readonly #watching = new Map<number, Watching>()
  /** How many watch each of the person's own streams. */
  readonly #watchers = new Map<number, number>()
  /** When a key picture of a stream was last asked for. */
  readonly #askedAt = new Map<number, number>()
  readonly #link: MediaLink
  /** How much the line to the node takes. Undefined while the node hasn't said that it confirms what arrives. */
  #room: LineRoom | undefined

  constructor(
    private readonly session: Session,
    private readonly connection: VoiceConnection,
    private readonly place: ChannelPlace,
    /** The person's own streams. After a move of the community they come along from the old node. */
    private readonly films: Map<Stream, Filming>,
  ) {
    super()
    this.#link = new MediaLink(
      () => this.#address(),
      (packet) => this.#handle(packet),
      mostUnsent,
    )
    this.#link.onConnected = () => {
      this.#room = undefined
      this.#announceAgain()
    }
    this.own(() => this.#link.close())
    this.own(() => {
      for (const one of this.#watching.values()) one.dispose()
    })
    for (const [stream, filming] of films) {
      filming.sender = this.#senderOf(stream)
      this.#tellNodeWhenEnded(stream, filming)
    }
    // the node no longer answers on the sound connection: this one is probably dead too
    connection.onSilent = () => this.#link.renew()
    connection.onStreamContent = (participant, stream, content) => this.#show(participant, stream, content)
    this.own(streamListOf(session).follow((scope) => scope === connection.scope && this.#followList()))
  }

  /** The streams of everybody in the call but this device. */
  get streams() {
    const { deviceId } = this.session.account.device
    return streamListOf(this.session)
      .in(this.connection.scope)
      .filter(({ device }) => device !== deviceId)
  }

  /** How many people watch an own stream; undefined if the node doesn't list it. */
  viewersOf(stream: Stream) {
    const { deviceId } = this.session.account.device
    const all = streamListOf(this.session).in(this.connection.scope)
    return all.find((one) => one.device === deviceId && streamOf(one.isCamera) === stream)?.viewers
  }

  /** Starts a stream with the pictures of a track. */
  async share(stream: Stream, track: MediaStreamTrack, quality: Quality) {
    await this.#announce(stream)
    if (this.ended) throw new CoreError('not in a voice channel')
    const filming = new Filming(
      track,
      quality,
      this.#senderOf(stream),
      stream === Stream.camera ? 'The camera failed to start.' : undefined,
    )
    filming.watchers = this.#watchers.get(stream) ?? 0
    this.films.set(stream, filming)
    filming.own(() => this.films.get(stream) === filming && this.films.delete(stream))
    this.#tellNodeWhenEnded(stream, filming)
    // the node's list may have the new stream already
    this.#followList()
    return filming
  }

  #senderOf(stream: Stream) {
    const isBehind = () => !this.#link.isConnected || this.#link.unsentBytes > mostBehind || this.#room?.isFull === true
    const sealed = this.connection.sealedStreamOf(stream, (packet) => this.#sendPicture(packet))
    return {
      send: (content: Bytes, isKey: boolean) => sealed.pass(content, isKey),
      get isBehind() {
        return isBehind()
      },
    }
  }

  #sendPicture(packet: Packet) {
    this.#link.send(packet)
    this.#askWhetherArrived(packet.box.length)
  }

  #askWhetherArrived(bytes: number) {
    if (this.#room) this.#link.send({ stream: Stream.arrived, number: this.#room.add(bytes), box: new Uint8Array() })
  }

  /** Nothing is told if the whole connection ends. */
  #tellNodeWhenEnded(stream: Stream, filming: Filming) {
    filming.own(() => {
      if (this.ended || this.films.has(stream)) return
      this.#watchers.delete(stream)
      this.place.node.ask(endStream, { isCamera: stream === Stream.camera }).catch(() => {}) // ends with the connection too
    })
  }

  #announce(stream: Stream) {
    // only earlier versions put the person's voice into the stream's sound
    return this.place.node.ask(shareStream, { isCamera: stream === Stream.camera, hasVoice: false })
  }

  /** Sends a piece of the sound that goes with the screen. */
  sendSound(content: Bytes) {
    this.connection.sealedStreamOf(Stream.screenSound, (packet) => this.#link.send(packet)).pass(content)
  }

  /** Draws another person's stream into a texture. */
  async watch(id: number, texture: number) {
    const stream = this.streams.find((one) => one.id === id)
    if (!stream) throw new CoreError('That stream has ended.')
    const existing = this.#watching.get(id)
    const watching =
      existing ?? new Watching(stream, equipmentOf(this.session).speakers, () => this.#askForKeyPicture(id))
    this.#watching.set(id, watching)
    fillTexture(texture, watching.pictures.track)
    this.followVolumes()
    if (existing) return
    try {
      await this.place.node.ask(watchStream, { id })
    } catch (error) {
      // `#announceAgain` repeats this with the next connection
      if (!this.#link.isConnected) return
      this.#forget(id)
      throw error
    }
  }

  unwatch(id: number) {
    if (!this.#watching.has(id)) return
    this.#forget(id)
    this.place.node.ask(unwatchStream, { id }).catch(() => {}) // ends with the connection too
  }

  /**
   * Applies the volumes that the person has chosen. If a stream's sound contains its person's voice, that voice isn't played a
   * second time.
   */
  followVolumes() {
    const heardInStreams = new Set<string>()
    const { settings } = equipmentOf(this.session)
    for (const { stream, voice } of this.#watching.values()) {
      const { volume, muted } = streamVolumeOf(this.session, stream.userId)
      const hasVoice = this.streams.find(({ id }) => id === stream.id)?.hasVoice === true
      if (voice) voice.volume = muted ? 0 : volume * (hasVoice ? settings.volumeOf(stream.userId) : 1)
      if (voice && hasVoice && !muted && volume > 0) heardInStreams.add(stream.device)
    }
    this.connection.heardElsewhere = heardInStreams
  }

  viewOf(stream: SharedStream): StreamView {
    const { id, userId, viewers, isCamera } = stream
    const pictures = this.#watching.get(id)?.pictures
    return {
      id,
      userId,
      name: this.session.nameOf(this.place.community.id, userId),
      viewers,
      ended: false,
      canWatch: true,
      textureId: noTexture,
      pictureCount: pictures?.count ?? 0,
      width: pictures?.width ?? 0,
      height: pictures?.height ?? 0,
      ...streamVolumeOf(this.session, userId),
      decoder: pictures?.codec ?? '',
      problem: pictures?.problem ?? '',
      camera: isCamera,
      hardwareDecoded: pictures?.engine.isHardware ?? false,
      decoderDetail: pictures?.engine.engine ?? '',
    }
  }

  async #address() {
    const { ticket } = await this.place.node.ask(openPictures, {})
    return this.place.node.copy.address.replace(/^http/, 'ws') + picturesPath + ticket
  }

  #handle(packet: PassedPacket) {
    if (packet.from !== fromNode) return this.connection.handle(packet)
    if (packet.stream === Stream.arrived) return this.#followRoom(packet)
    // the node's other packets say how many people watch a stream
    const { stream, number: watchers } = packet
    this.#watchers.set(stream, watchers)
    for (const [own, filming] of this.films) if (own === stream) filming.watchers = watchers
  }

  /** The node first sends the number 0, and later those that it confirms. */
  #followRoom({ number }: PassedPacket) {
    if (number > 0) return this.#room?.confirm(number)
    this.#room = new LineRoom()
    // measures the line while it is free
    this.#askWhetherArrived(0)
  }

  #show({ device, userId }: Participant, stream: number, content: Bytes) {
    const isCamera = stream === Stream.camera
    for (const { stream: shown, pictures, voice } of this.#watching.values()) {
      // the node's list could name the wrong person: the sealed packet shows who has really sent it
      if (shown.device !== device || shown.userId !== userId || shown.isCamera !== isCamera) continue
      if (stream !== Stream.screenSound) pictures.handle(content)
      else if (!this.connection.deafened) voice?.play(content)
    }
  }

  #askForKeyPicture(id: number) {
    const now = performance.now()
    if (now - (this.#askedAt.get(id) ?? 0) < askAgainMs) return
    this.#askedAt.set(id, now)
    // asked again, the node requests a key picture
    this.place.node.ask(watchStream, { id }).catch(() => {}) // the next pictures ask again
  }

  #followList() {
    const present = new Set(this.streams.map(({ id }) => id))
    for (const id of [...this.#watching.keys()]) if (!present.has(id)) this.#forget(id)
    this.followVolumes()
    for (const [stream, filming] of this.films) {
      if (this.viewersOf(stream) !== undefined) this.#listed.add(filming)
      else if (this.#listed.delete(filming)) this.#followMissing(filming, stream)
    }
  }

  /** An own stream is missing from the node's list. It has ended, unless the node has just restarted and will be told again. */
  #followMissing(filming: Filming, stream: Stream) {
    const end = () => {
      const isMissing = this.films.get(stream) === filming && this.viewersOf(stream) === undefined
      if (isMissing) filming.onEnded(this.#whyEnded(stream))
    }
    if (this.#mayShare) this.after(announcedAgainMs, end)
    else end()
  }

  /** Tells the node again what is shared and watched here, since it may have restarted. */
  #announceAgain() {
    for (const stream of this.films.keys()) {
      this.#announce(stream).catch(() => {}) // the next connection tries again
    }
    for (const id of this.#watching.keys()) this.place.node.ask(watchStream, { id }).catch(() => {})
  }

  get #mayShare() {
    return mayShareAt(this.session, this.place)
  }

  #whyEnded(stream: Stream) {
    return this.#mayShare ? lost : mayNotShare(stream === Stream.camera)
  }

  #forget(id: number) {
    this.#watching.get(id)?.dispose()
    this.#watching.delete(id)
    this.#askedAt.delete(id)
    this.followVolumes()
  }
}
