/**
 * The UDP port on which pages open data channels for voice. One port serves all pages. The node answers only those that know a
 * password, which it has sent them over their voice socket.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { DataChannel, IceUdpMuxListener, PeerConnection } from 'node-datachannel'
import type { Bytes } from '../model/keys'
import { describeEnd, endOf, mostInMessage } from '../protocol/line_session'
import { fromNode, type Packet, passedBytes, readPassed, Stream } from '../protocol/media'
import { SentTwice } from '../protocol/sent_twice'
import { StreamLimits } from './stream_limits'

type Library = typeof import('node-datachannel')

/** If the page hasn't asked for this long, sound goes over the socket again. Pages ask far more often. */
const timeoutMs = 500
/** How long to retry if the port is taken: a former relay that is just ending may still have it. */
const retryForMs = 2000
/** A message contains the latest packet and the one before it. */
const mostAtOnce = 2

/**
 * Turns off the library's log, which has a line for each invalid datagram, and anybody can send those. The setting takes effect
 * with the first connection, so one is made here.
 */
const silenceLog = (library: Library) => {
  library.initLogger('Fatal', (_level, message) => console.error(message))
  const first = new library.PeerConnection('first', { iceServers: [] })
  first.createDataChannel('first')
  first.setLocalDescription()
  first.close()
}

/** The node's end of one page's data channel. */
export class LineToPage {
  #channel: DataChannel | undefined
  #carriesUntil = 0
  readonly #probeLimits = new StreamLimits()
  readonly #twice = new SentTwice()

  constructor(
    private readonly connection: PeerConnection,
    private readonly receive: (packet: Packet) => void,
  ) {
    connection.onDataChannel((channel) => {
      if (this.#channel) return channel.close()
      this.#channel = channel
      // without a listener the library never frees the channel, nor anything that refers to it
      channel.onClosed(() => {})
      channel.onMessage((message) => {
        if (message instanceof Buffer) this.#handle(message)
      })
    })
  }

  /** Whether the page wants to receive sound over this channel. */
  get carries() {
    return performance.now() < this.#carriesUntil
  }

  send(packets: Bytes) {
    this.#send(this.#twice.next(packets))
  }

  close() {
    this.connection.close()
  }

  #handle(message: Uint8Array) {
    let packets: readonly Packet[]
    try {
      packets = readPassed(message, mostAtOnce)
    } catch {
      return this.close() // no unaltered page sends this
    }
    for (const packet of packets) {
      if (packet.stream === Stream.lineProbe || packet.stream === Stream.lineProbeInUse) this.#answer(packet)
      else this.receive(packet)
    }
  }

  #answer(probe: Packet) {
    if (!this.#probeLimits.takes(probe)) return
    this.#carriesUntil = probe.stream === Stream.lineProbeInUse ? performance.now() + timeoutMs : 0
    this.#send(passedBytes({ ...probe, from: fromNode }))
  }

  #send(message: Bytes) {
    try {
      this.#channel?.sendMessageBinary(message)
    } catch {
      // the library may have closed the channel on its own thread; the socket takes over
    }
  }
}

export class VoicePort {
  private constructor(
    private readonly library: Library,
    readonly number: number,
    /** Keeps the port while nobody is talking. If another program took it, the next connection would crash the process. */
    readonly holder: IceUdpMuxListener,
  ) {}

  /** Undefined if the port can't be opened: voice then uses sockets only. */
  static async open(number: number) {
    const library = await import('node-datachannel').catch(() => undefined)
    if (!library) {
      console.log('VELWYN_VOICE_PORT has no effect: the optional package node-datachannel is missing for this machine.')
      return undefined
    }
    silenceLog(library)
    for (const end = performance.now() + retryForMs; performance.now() < end; await wait(50)) {
      try {
        const port = new VoicePort(library, number, new library.IceUdpMuxListener(number))
        console.log(`Open UDP port ${number} for voice on bad lines`)
        return port
      } catch {
        // retry, whatever the reason: the library doesn't name it
      }
    }
    const why = 'another program uses it, or the system keeps it for others'
    console.error(`UDP port ${number}, which VELWYN_VOICE_PORT names, can't be opened: ${why}.`)
    return undefined
  }

  /** Opens the node's end of a data channel that a page offers. Returns it with the answer for the page. */
  accept(offer: Uint8Array, receive: (packet: Packet) => void) {
    const description = describeEnd(offer, 'actpass')
    if (!description) return undefined
    const connection = new this.library.PeerConnection('page', {
      iceServers: [],
      enableIceUdpMux: true,
      portRangeBegin: this.number,
      portRangeEnd: this.number,
      maxMessageSize: mostInMessage,
    })
    const line = new LineToPage(connection, receive)
    try {
      connection.setRemoteDescription(description, 'offer')
      return { line, answer: endOf(connection.localDescription()?.sdp) }
    } catch (error) {
      // the page goes on using its socket
      console.error(error)
      line.close()
      return undefined
    }
  }
}
