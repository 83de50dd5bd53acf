/**
 * The UDP port on which pages reach the node with a data channel for voice. One port serves all; who comes there without the
 * password that a voice socket was told gets no answer.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { DataChannel, IceUdpMuxListener, PeerConnection } from 'node-datachannel'
import type { Bytes } from '../model/keys'
import { describeEnd, endOf, mostInMessage } from '../protocol/line_session'
import { fromNode, type Packet, passedBytes, readPassed, Stream } from '../protocol/media'
import { SentTwice } from '../protocol/sent_twice'
import { Intakes } from './intake'

type Library = typeof import('node-datachannel')

/** Pages ask far more often. */
const timeoutMs = 500
/** A relay that is just ending has the port until then. */
const takenMs = 2000
/** The latest packet and the one before it. */
const mostAtOnce = 2

/**
 * The library writes a line for each datagram that means nothing, and anybody can send those. It does as it is told from its
 * first connection on.
 */
const beSilent = (library: Library) => {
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
  readonly #questions = new Intakes()
  readonly #twice = new SentTwice()

  constructor(
    private readonly connection: PeerConnection,
    private readonly receive: (packet: Packet) => void,
  ) {
    connection.onDataChannel((channel) => {
      if (this.#channel) return channel.close()
      this.#channel = channel
      // otherwise the library keeps it for ever, and all that hangs on it
      channel.onClosed(() => {})
      channel.onMessage((message) => {
        if (message instanceof Buffer) this.#take(message)
      })
    })
  }

  /** Whether sound should come this way: the page decides it. */
  get carries() {
    return performance.now() < this.#carriesUntil
  }

  send(packets: Bytes) {
    this.#send(this.#twice.next(packets))
  }

  close() {
    this.connection.close()
  }

  #take(message: Uint8Array) {
    let packets: readonly Packet[]
    try {
      packets = readPassed(message, mostAtOnce)
    } catch {
      return this.close() // rubbish comes from no page of ours
    }
    for (const packet of packets) {
      if (packet.stream === Stream.lineTried || packet.stream === Stream.lineUsed) this.#answer(packet)
      else this.receive(packet)
    }
  }

  #answer(question: Packet) {
    if (!this.#questions.takes(question)) return
    this.#carriesUntil = question.stream === Stream.lineUsed ? performance.now() + timeoutMs : 0
    this.#send(passedBytes({ ...question, from: fromNode }))
  }

  #send(message: Bytes) {
    try {
      this.#channel?.sendMessageBinary(message)
    } catch {
      // the library closes it on a thread of its own; the socket takes over
    }
  }
}

export class VoicePort {
  private constructor(
    private readonly library: Library,
    readonly number: number,
    /** Holds the port also while nobody talks: a connection that found it taken would end the process. */
    readonly holder: IceUdpMuxListener,
  ) {}

  /** Nothing where it can't be opened: voice then goes by sockets alone. */
  static async open(number: number) {
    const library = await import('node-datachannel').catch(() => undefined)
    if (!library) {
      console.log('VELWYN_VOICE_PORT has no effect: the optional package node-datachannel is missing for this machine.')
      return undefined
    }
    beSilent(library)
    for (const end = performance.now() + takenMs; performance.now() < end; await wait(50)) {
      try {
        const port = new VoicePort(library, number, new library.IceUdpMuxListener(number))
        console.log(`Open UDP port ${number} for voice on bad lines`)
        return port
      } catch {
        // the library doesn't say why
      }
    }
    const why = 'another program uses it, or the system keeps it for others'
    console.error(`UDP port ${number}, which VELWYN_VOICE_PORT names, can't be opened: ${why}.`)
    return undefined
  }

  /** Opens the node's end for a page's offer, and answers what the page has to know of it. */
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
      // the page stays with its socket
      console.error(error)
      line.close()
      return undefined
    }
  }
}
