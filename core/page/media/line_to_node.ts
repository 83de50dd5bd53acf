/**
 * A second connection for voice, beside the socket. On a socket, one lost packet holds up all that follow. This is an unordered
 * data channel, on which each packet is sent a second time together with the next one. It is used only while the line loses
 * packets, and has room to send them twice.
 */
import type { Bytes } from '../../model/keys'
import { describeEnd, endOf } from '../../protocol/line_session'
import { fromNode, type Packet, type PassedPacket, passedBytes, readPassed, Stream } from '../../protocol/media'
import { SentTwice } from '../../protocol/sent_twice'
import { LineQuality } from './line_quality'

/** Packets that arrive later than this are useless. */
const channelOptions = { ordered: false, maxPacketLifeTime: 100 }
/**
 * The browser confirms an answer within 200 ms: together with the next question, or else in a packet of its own. So asking less
 * often would save nothing.
 */
const askEveryMs = 190
/** If no answer has come for this long, voice uses the socket again. After `retryMs` another channel is opened. */
const timeoutMs = 500
const retryMs = 5000
/** How long the channel stays closed on a narrow line, where even the questions take room that the socket needs. */
const restMs = 60_000

/** Messages have the same format in both directions, but the node knows who sends, and ignores `from`. */
const messageOf = (packet: Packet) => passedBytes({ ...packet, from: fromNode })

export class LineToNode {
  #connection: RTCPeerConnection | undefined
  #channel: RTCDataChannel | undefined
  #quality = new LineQuality()
  #attempt = 0
  #restsUntil = 0
  readonly #twice = new SentTwice()
  readonly #timer = setInterval(() => this.#check(), askEveryMs)

  constructor(
    private readonly host: string,
    private readonly port: number,
    private readonly offer: (packet: Packet) => void,
    private readonly receive: (packet: PassedPacket) => void,
  ) {}

  /** Whether voice takes this line instead of the socket. */
  get isInUse() {
    return this.#quality.isLossy && this.#quality.silentMs < timeoutMs
  }

  send(packet: Packet) {
    this.#send(this.#twice.next(messageOf(packet)))
  }

  /** Applies the node's answer to an offer. */
  async applyAnswer({ number, box: nodeEnd }: Packet) {
    const connection = this.#connection
    if (number !== this.#attempt || connection?.signalingState !== 'have-local-offer') return
    const candidates = [`a=candidate:1 1 udp 1 ${this.host} ${this.port} typ host`]
    const sdp = describeEnd(nodeEnd, 'active', candidates)
    // if the connection was closed or refuses this, `#check` opens another one later
    if (sdp) await connection.setRemoteDescription({ type: 'answer', sdp }).catch(() => {})
  }

  close() {
    clearInterval(this.#timer)
    this.#end()
  }

  #end() {
    this.#connection?.close()
    this.#connection = undefined
    this.#quality = new LineQuality()
  }

  #check() {
    const now = performance.now()
    if (this.#quality.isNarrow) {
      this.#restsUntil = now + restMs
      this.#end()
    }
    if (now < this.#restsUntil) return
    // if the browser can't open such a connection, voice stays on the socket
    if (!this.#connection || this.#quality.silentMs > retryMs) this.#open().catch(() => {})
    else if (this.#channel?.readyState === 'open') this.#ask()
  }

  async #open() {
    this.#end()
    const connection = new RTCPeerConnection()
    this.#connection = connection
    this.#channel = connection.createDataChannel('voice', channelOptions)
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
    const stream = this.isInUse ? Stream.lineProbeInUse : Stream.lineProbe
    this.#send(messageOf({ stream, number: this.#quality.ask(), box: new Uint8Array() }))
  }

  #send(message: Bytes) {
    if (this.#channel?.readyState === 'open') this.#channel.send(message)
  }
}
