/**
 * Passes sealed sound on between the people of a call: immediately if there is little to do. The more there is, the longer
 * packets wait for others, and everybody gets them in one message: with many people that is far less work than one message per
 * packet.
 */
import type { RawData, WebSocket } from 'ws'
import { type Bytes, joined } from '../model/keys'
import { fromNode, type Packet, passedBytes, readPacket, Stream } from '../protocol/media'
import type { SocketState } from './messages'
import type { Routes } from './routes'
import { StreamLimits } from './stream_limits'
import type { LineToPage, VoicePort } from './voice_port'

/** The code with which a browser closes the socket when its page is closed. */
const goingAway = 1001
/**
 * The more messages the relay has just sent, the longer the next packets wait: this long for each message. Sending one takes
 * some 0.02 ms, so the relay always has time for other work.
 */
const waitPerMessageMs = 0.1
const longestWaitMs = 5
/**
 * Pages measure the round trip every few seconds. If nothing comes for this long the connection is lost, even if the system
 * hasn't noticed.
 */
const timeoutMs = 15_000
/** If more bytes than this are waiting for a page, it misses sound rather than hearing it late. */
const mostUnread = 64 * 1024

class Listener {
  readonly limits = new StreamLimits()
  /** The data channel to the same page, if it has opened one. */
  #line: LineToPage | undefined

  constructor(
    readonly seat: number,
    readonly socket: WebSocket,
  ) {}

  send(bytes: Bytes) {
    if (this.#line?.carries) this.#line.send(bytes)
    else if (this.socket.bufferedAmount <= mostUnread) this.socket.send(bytes)
  }

  changeLine(line: LineToPage | undefined) {
    this.#line?.close()
    this.#line = line
  }
}

export class SoundRelay {
  /** By seat. */
  readonly #listeners = new Map<number, Listener>()
  #waiting: { readonly to: readonly number[]; readonly bytes: Bytes }[] = []
  #timer: NodeJS.Timeout | undefined
  #nextAt = 0

  constructor(
    private readonly routes: Routes,
    private readonly reportState: (seat: number, state: SocketState) => void,
    /** If the node has one, pages are told its number and may open a data channel there. */
    private readonly voicePort?: VoicePort,
  ) {}

  /** Adds the socket of a seat, and closes its former one. */
  connect(socket: WebSocket, seat: number) {
    const listener = new Listener(seat, socket)
    this.#listeners.get(seat)?.socket.terminate()
    this.#listeners.set(seat, listener)
    const timeout = setTimeout(() => socket.terminate(), timeoutMs)
    socket.on('error', () => socket.terminate())
    socket.on('message', (message) => {
      timeout.refresh()
      this.#receive(listener, message)
    })
    socket.on('close', (code) => {
      clearTimeout(timeout)
      listener.changeLine(undefined)
      if (this.#listeners.get(seat) !== listener) return
      this.#listeners.delete(seat)
      this.reportState(seat, code === goingAway ? 'closed' : 'lost')
    })
    this.reportState(seat, 'open')
    if (this.voicePort) {
      const { number } = this.voicePort
      socket.send(passedBytes({ from: fromNode, stream: Stream.line, number, box: new Uint8Array() }))
    }
  }

  /** Disconnects somebody who has left the call. */
  leave(seat: number) {
    // not `close`: an altered page could go on speaking until it answers that
    this.#listeners.get(seat)?.socket.terminate()
  }

  #receive(listener: Listener, message: RawData) {
    const packet = message instanceof Buffer && readPacket(message)
    if (!packet) return
    if (packet.stream === Stream.line) this.#openLine(listener, packet)
    else this.#relay(listener, packet)
  }

  /** Opens a data channel that a page has asked for over its socket, unless the socket is closing. */
  #openLine(listener: Listener, offer: Packet) {
    const { socket, limits } = listener
    if (!this.voicePort || socket.readyState !== socket.OPEN || !limits.takes(offer)) return
    const accepted = this.voicePort.accept(offer.box, (packet) => this.#relay(listener, packet))
    if (!accepted) return
    listener.changeLine(accepted.line)
    const { number, stream } = offer
    socket.send(passedBytes({ from: fromNode, stream, number, box: accepted.answer }))
  }

  /** Passes a packet on. It counts once, whether it came over the socket, the data channel or both. */
  #relay(listener: Listener, packet: Packet) {
    if (!listener.limits.takes(packet)) return
    const passed = { ...packet, from: listener.seat }
    if (packet.stream === Stream.echo) return listener.send(passedBytes(passed))
    const to = this.routes.receiversOf(passed)
    if (to.length > 0) this.#pass(to, passedBytes(passed))
  }

  #pass(to: readonly number[], bytes: Bytes) {
    this.#waiting.push({ to, bytes })
    if (this.#timer) return
    const wait = this.#nextAt - performance.now()
    if (wait <= 0) this.#send()
    else this.#timer = setTimeout(() => this.#send(), wait)
  }

  #send() {
    this.#timer = undefined
    const messages = new Map<number, Bytes[]>()
    for (const { to, bytes } of this.#waiting) {
      for (const seat of to) {
        const message = messages.get(seat)
        if (message) message.push(bytes)
        else messages.set(seat, [bytes])
      }
    }
    this.#waiting = []
    for (const [seat, packets] of messages) this.#listeners.get(seat)?.send(joined(...packets))
    this.#nextAt = performance.now() + Math.min(longestWaitMs, messages.size * waitPerMessageMs)
  }
}
