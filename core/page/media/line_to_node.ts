/**
 * The page's second way for voice. On a socket one lost packet holds up all that follow; on this unordered data channel each
 * goes again with the next. Sound takes it only while the line loses packets, and has room for them twice.
 */
import type { Bytes } from '../../model/keys'
import { describeEnd, endOf } from '../../protocol/line_session'
import { fromNode, type Packet, type PassedPacket, passedBytes, readPassed, Stream } from '../../protocol/media'
import { SentTwice } from '../../protocol/sent_twice'
import { LineQuality } from './line_quality'

/** Packets that are later are of no use to anybody. */
const how = { ordered: false, maxPacketLifeTime: 100 }
/** Fewer questions would cost as much: what confirms an answer travels with the next one. */
const askEveryMs = 190
/** Without an answer for so long sound goes by the socket again; then another channel is tried. */
const timeoutMs = 500
const retryMs = 5000
/** On a narrow line even questions take room that the socket needs. */
const restMs = 60_000

export class LineToNode {
  #connection: RTCPeerConnection | undefined
  #channel: RTCDataChannel | undefined
  #quality = new LineQuality()
  #attempt = 0
  #restsUntil = 0
  readonly #twice = new SentTwice()
  readonly #looking = setInterval(() => this.#look(), askEveryMs)

  constructor(
    private readonly host: string,
    private readonly port: number,
    private readonly offer: (packet: Packet) => void,
    private readonly receive: (packet: PassedPacket) => void,
  ) {}

  get carries() {
    return this.#quality.isLossy && this.#quality.silentMs < timeoutMs
  }

  send(packet: Packet) {
    this.#send(this.#twice.next(passedBytes({ ...packet, from: fromNode })))
  }

  /** What the node says to an offer. */
  async take({ number, box }: Packet) {
    const connection = this.#connection
    if (number !== this.#attempt || connection?.signalingState !== 'have-local-offer') return
    const reachedAt = [`a=candidate:1 1 udp 1 ${this.host} ${this.port} typ host`]
    const sdp = describeEnd(box, 'active', reachedAt)
    // closed meanwhile, or refused: the next attempt comes by itself
    if (sdp) await connection.setRemoteDescription({ type: 'answer', sdp }).catch(() => {})
  }

  close() {
    clearInterval(this.#looking)
    this.#end()
  }

  #end() {
    this.#connection?.close()
    this.#connection = undefined
    this.#quality = new LineQuality()
  }

  #look() {
    const now = performance.now()
    if (this.#quality.isNarrow) {
      this.#restsUntil = now + restMs
      this.#end()
    }
    if (now < this.#restsUntil) return
    // voice stays with the socket where a browser opens no such connection
    if (!this.#connection || this.#quality.silentMs > retryMs) this.#open().catch(() => {})
    else if (this.#channel?.readyState === 'open') this.#ask()
  }

  async #open() {
    this.#end()
    const connection = new RTCPeerConnection()
    this.#connection = connection
    this.#channel = connection.createDataChannel('voice', how)
    this.#channel.binaryType = 'arraybuffer'
    this.#channel.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
      for (const packet of readPassed(new Uint8Array(data))) {
        if (packet.from === fromNode) this.#quality.answered(packet.number)
        else this.receive(packet)
      }
    }
    await connection.setLocalDescription()
    if (connection !== this.#connection) return
    this.offer({ stream: Stream.line, number: ++this.#attempt, box: endOf(connection.localDescription?.sdp) })
  }

  #ask() {
    const stream = this.carries ? Stream.lineUsed : Stream.lineTried
    this.#send(passedBytes({ from: fromNode, stream, number: this.#quality.ask(), box: new Uint8Array() }))
  }

  #send(message: Bytes) {
    if (this.#channel?.readyState === 'open') this.#channel.send(message)
  }
}
