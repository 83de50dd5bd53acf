/** One stay's way for pictures: what the person shows there goes out, what they watch comes in. */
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
import { fromNode, type PassedPacket, picturesPath, Stream } from '../../protocol/media'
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
import { loudnessOf } from './volumes'

/** More than a quarter of a second on most lines. */
const mostWaiting = 256 * 1024
/** What is encoded already isn't thrown away: the next pictures need it. */
const mostUnsent = 16 * 1024 ** 2
const betweenAsksMs = 2000
/** A node that was started anew is told again within this time. */
const toldAgainMs = 8000
const lost = 'The stream connection was lost.'

/** Whether the person may show anything in a channel at this moment. */
export const mayShareAt = (session: Session, { community, channel }: ChannelPlace) =>
  mayShareIn(community, channel.channelId, session.me, session.now(community.id))

/** Somebody else's camera or screen. */
class Watching extends Owner {
  readonly pictures: ReceivedPictures
  readonly voice: Voice | undefined

  constructor(
    readonly stream: SharedStream,
    speakers: Speakers | undefined,
    wantKey: () => void,
  ) {
    super()
    this.pictures = new ReceivedPictures(wantKey, stream.isCamera ? cameraPixels : screenPixels)
    this.own(() => this.pictures.dispose())
    if (speakers && !stream.isCamera) {
      const voice = new Voice(speakers)
      this.voice = voice
      this.own(() => voice.close())
    }
  }
}

export class Pictures extends Owner {
  /** Own streams that the node has told everybody of. */
  readonly #known = new WeakSet<Filming>()
  readonly #watching = new Map<number, Watching>()
  /** How many watch each of the person's own streams. */
  readonly #watchers = new Map<number, number>()
  /** When a key picture of a stream was last asked for. */
  readonly #askedAt = new Map<number, number>()
  readonly #link: MediaLink

  constructor(
    private readonly session: Session,
    private readonly connection: VoiceConnection,
    private readonly place: ChannelPlace,
    /** What the person shows; some may have come along from another node. */
    private readonly films: Map<Stream, Filming>,
  ) {
    super()
    this.#link = new MediaLink(
      () => this.#address(),
      (packet) => this.#take(packet),
      mostUnsent,
    )
    this.#link.onConnected = () => this.#tellAgain()
    this.own(() => this.#link.close())
    this.own(() => {
      for (const one of this.#watching.values()) one.dispose()
    })
    for (const [stream, filming] of films) {
      filming.way = this.#wayOf(stream)
      this.#endAtNode(stream, filming)
      filming.onMoved()
    }
    connection.onSilent = () => this.#link.renew()
    connection.onShown = (guest, stream, content) => this.#show(guest, stream, content)
    this.own(streamListOf(session).follow((scope) => scope === connection.scope && this.#follow()))
  }

  /** The streams of everybody in the call but this device. */
  get streams() {
    const { deviceId } = this.session.account.device
    return streamListOf(this.session)
      .in(this.connection.scope)
      .filter(({ device }) => device !== deviceId)
  }

  /** How many watch an own stream; nothing once it isn't shown any more. */
  viewersOf(isCamera: boolean) {
    const { deviceId } = this.session.account.device
    const all = streamListOf(this.session).in(this.connection.scope)
    return all.find((one) => one.device === deviceId && one.isCamera === isCamera)?.viewers
  }

  /** Shows the pictures of a track to all who want to watch. */
  async share(isCamera: boolean, track: MediaStreamTrack, quality: Quality, hasVoice = false) {
    await this.tell(isCamera, hasVoice)
    if (this.ended) throw new CoreError('not in a voice channel')
    const stream = streamOf(isCamera)
    const filming = new Filming(track, quality, this.#wayOf(stream))
    filming.hasVoice = hasVoice
    filming.watchers = this.#watchers.get(stream) ?? 0
    this.films.set(stream, filming)
    filming.own(() => this.films.get(stream) === filming && this.films.delete(stream))
    this.#endAtNode(stream, filming)
    // the node may have told everybody of it already
    this.#follow()
    return filming
  }

  #wayOf(stream: Stream) {
    const link = this.#link
    const sealed = this.connection.sealed(stream, (packet) => link.send(packet))
    return {
      send: (content: Bytes, isKey: boolean) => sealed.pass(content, isKey),
      get isBehind() {
        return !link.isConnected || link.unsentBytes > mostWaiting
      },
    }
  }

  /** The node hears of its end, unless the talk there is over. */
  #endAtNode(stream: Stream, filming: Filming) {
    filming.own(() => {
      if (this.ended || this.films.has(stream)) return
      this.#watchers.delete(stream)
      this.place.node.ask(endStream, { isCamera: stream === Stream.camera }).catch(() => {}) // it ends with the connection too
    })
  }

  tell(isCamera: boolean, hasVoice: boolean) {
    return this.place.node.ask(shareStream, { isCamera, hasVoice })
  }

  /** Sends a piece of the sound that goes with the screen. */
  sendSound(content: Bytes) {
    this.connection.sealed(Stream.screenSound, (packet) => this.#link.send(packet)).pass(content)
  }

  /** Puts what somebody shows into a texture. */
  async watch(id: number, texture: number) {
    const stream = this.streams.find((one) => one.id === id)
    if (!stream) throw new CoreError('That stream has ended.')
    const known = this.#watching.get(id)
    const watching = known ?? new Watching(stream, equipmentOf(this.session).speakers, () => this.#wantKey(id))
    this.#watching.set(id, watching)
    fillTexture(texture, watching.pictures.track)
    this.followVolumes()
    if (known) return
    try {
      await this.place.node.ask(watchStream, { id })
    } catch (error) {
      // asked again with the next connection
      if (!this.#link.isConnected) return
      this.#forget(id)
      throw error
    }
  }

  unwatch(id: number) {
    if (!this.#watching.has(id)) return
    this.#forget(id)
    this.place.node.ask(unwatchStream, { id }).catch(() => {}) // it ends with the connection too
  }

  /** Streams are as loud as the person wants them. A voice that comes with one isn't heard a second time beside it. */
  followVolumes() {
    const heardInStreams = new Set<string>()
    const { settings } = equipmentOf(this.session)
    for (const { stream, voice } of this.#watching.values()) {
      const { volume, muted } = loudnessOf(this.session, stream.userId)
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
      textureId: -1,
      pictureCount: pictures?.count ?? 0,
      width: pictures?.width ?? 0,
      height: pictures?.height ?? 0,
      ...loudnessOf(this.session, userId),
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

  #take(packet: PassedPacket) {
    if (packet.from !== fromNode) return this.connection.take(packet)
    this.#watchers.set(packet.stream, packet.number)
    for (const [stream, filming] of this.films) if (stream === packet.stream) filming.watchers = packet.number
  }

  #show({ device, userId }: Participant, stream: number, content: Bytes) {
    const isCamera = stream === Stream.camera
    for (const { stream: shown, pictures, voice } of this.#watching.values()) {
      // a node may say that it is somebody else's
      if (shown.device !== device || shown.userId !== userId || shown.isCamera !== isCamera) continue
      if (stream !== Stream.screenSound) pictures.take(content)
      else if (!this.connection.deafened) voice?.play(content)
    }
  }

  #wantKey(id: number) {
    const now = performance.now()
    if (now - (this.#askedAt.get(id) ?? 0) < betweenAsksMs) return
    this.#askedAt.set(id, now)
    this.place.node.ask(watchStream, { id }).catch(() => {}) // the pictures that come next ask again
  }

  #follow() {
    const present = new Set(this.streams.map(({ id }) => id))
    for (const id of [...this.#watching.keys()]) if (!present.has(id)) this.#forget(id)
    this.followVolumes()
    for (const [stream, filming] of this.films) {
      const isCamera = stream === Stream.camera
      if (this.viewersOf(isCamera) !== undefined) this.#known.add(filming)
      else if (this.#known.delete(filming)) this.#followMissing(filming, isCamera)
    }
  }

  /** What the node doesn't know any more has ended, unless the node has only been started anew. */
  #followMissing(filming: Filming, isCamera: boolean) {
    const end = () => {
      const isMissing = this.films.get(streamOf(isCamera)) === filming && this.viewersOf(isCamera) === undefined
      if (isMissing) filming.onEnded(this.#whyEnded(isCamera))
    }
    if (this.#mayShare) this.after(toldAgainMs, end)
    else end()
  }

  /** A node that was started anew knows nothing of what is shown and watched. */
  #tellAgain() {
    for (const [stream, { hasVoice }] of this.films) {
      this.tell(stream === Stream.camera, hasVoice).catch(() => {}) // the next connection tries again
    }
    for (const id of this.#watching.keys()) this.place.node.ask(watchStream, { id }).catch(() => {})
  }

  get #mayShare() {
    return mayShareAt(this.session, this.place)
  }

  #whyEnded(isCamera: boolean) {
    return this.#mayShare ? lost : mayNotShare(isCamera)
  }

  #forget(id: number) {
    this.#watching.get(id)?.dispose()
    this.#watching.delete(id)
    this.#askedAt.delete(id)
    this.followVolumes()
  }
}
