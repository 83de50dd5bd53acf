/**
 * The node's side of the relay. It starts the process that passes on sound and pictures when somebody enters a call for the
 * first time, gives it the sockets of people in calls, and tells it who receives which stream. If the process dies it is
 * started again, and pages reconnect by themselves.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import type { IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import { isDeepStrictEqual } from 'node:util'
import type { CallState, FromRelay, SocketState, ToRelay, Way } from '../relay/messages'
import { Tickets } from './tickets'

/** If a lost connection isn't back within this time, its person has left. */
const awayMs = 10_000
/** Between two starts of the process, so that one that crashes immediately doesn't take all of the computer's time. */
const betweenStartsMs = 1000
/** Ignores messages that couldn't be sent because the process has died: the next one gets everything when it starts. */
const ignoreError = () => {}

/** Somebody's socket for sound or pictures, also while the node waits for it. */
class RelaySocket {
  #isOpen = false
  #timeout: NodeJS.Timeout | undefined

  constructor(
    readonly seat: number,
    readonly way: Way,
    private readonly gone: () => void,
  ) {}

  /** Starts the time in which the socket has to open. Another ticket doesn't extend it. */
  startTimeout() {
    if (!this.#isOpen) this.#timeout ??= setTimeout(this.gone, awayMs).unref()
  }

  follow(state: SocketState) {
    this.#isOpen = state === 'open'
    this.stopTimeout()
    if (state === 'closed') this.gone()
    else this.startTimeout()
  }

  stopTimeout() {
    clearTimeout(this.#timeout)
    this.#timeout = undefined
  }
}

export class Relay {
  readonly #tickets = new Tickets<RelaySocket>()
  /** By seat. */
  readonly #relaySockets: Readonly<Record<Way, Map<number, RelaySocket>>> = { sound: new Map(), pictures: new Map() }
  /** The calls as the relay knows them, by room. */
  readonly #calls = new Map<string, CallState>()
  /** Sockets that the process hasn't taken yet. If it dies they are sent to the next one. */
  readonly #unconfirmed = new Map<number, { readonly socket: Socket; readonly message: ToRelay }>()
  #latestSocket = 0
  #process: ChildProcess | undefined
  #program = ''
  #voicePort = 0

  prepare(program: string, voicePort: number) {
    this.#program = program
    this.#voicePort = voicePort
    // the relay opens this port: start it now, so that those who run the node read at once if that fails
    if (voicePort) this.#start()
  }

  #start() {
    const startedAt = performance.now()
    const relay = spawn(process.execPath, [this.#program, String(this.#voicePort)], {
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      // on Windows the node has no console, so this process would open a window for one
      windowsHide: true,
    })
    this.#process = relay
    relay.on('message', (said: FromRelay) => this.#hear(said))
    relay.on('error', console.error)
    relay.on('close', () => {
      for (const bySeat of Object.values(this.#relaySockets))
        for (const relaySocket of bySeat.values()) relaySocket.follow('lost')
      setTimeout(() => this.#start(), startedAt + betweenStartsMs - performance.now())
    })
    for (const call of this.#calls.values()) this.#send({ does: 'update', ...call })
    for (const { message, socket } of this.#unconfirmed.values()) this.#send(message, socket)
  }

  /**
   * Returns a ticket with which somebody can open a socket. Calls `gone` if the socket doesn't open in time, or is lost and
   * doesn't come back.
   */
  ticketFor(way: Way, seat: number, gone: () => void) {
    if (!this.#process) this.#start()
    const relaySocket = this.#relaySockets[way].get(seat) ?? new RelaySocket(seat, way, gone)
    this.#relaySockets[way].set(seat, relaySocket)
    relaySocket.startTimeout()
    return this.#tickets.give(relaySocket)
  }

  /** Gives the relay a socket that came with a ticket. */
  passSocket(socket: Socket, { method, url, headers }: IncomingMessage, ticket: string) {
    const relaySocket = this.#tickets.take(ticket)
    if (!relaySocket) return socket.destroy()
    const { seat, way } = relaySocket
    const number = ++this.#latestSocket
    const message: ToRelay = { does: 'take', socket: number, seat, way, request: { method, url, headers } }
    this.#unconfirmed.set(number, { socket, message })
    this.#send(message, socket)
  }

  /** Tells the relay the present state of a call. */
  updateCall(call: CallState) {
    const before = this.#calls.get(call.room)
    if (isDeepStrictEqual(before, call)) return
    if (call.seats.length > 0) this.#calls.set(call.room, call)
    else this.#calls.delete(call.room)
    for (const seat of before?.seats ?? []) if (!call.seats.includes(seat)) this.#forget(seat)
    this.#send({ does: 'update', ...call })
  }

  /** Somebody begins to watch a stream, or can't decode it any more. */
  watch(watcherSeat: number, sharerSeat: number, stream: number) {
    this.#send({ does: 'watch', watcher: watcherSeat, from: sharerSeat, stream })
  }

  #forget(seat: number) {
    for (const bySeat of Object.values(this.#relaySockets)) {
      bySeat.get(seat)?.stopTimeout()
      bySeat.delete(seat)
    }
  }

  #send(message: ToRelay, socket?: Socket) {
    if (this.#process?.connected) this.#process.send(message, socket, { keepOpen: true }, ignoreError)
  }

  #hear(said: FromRelay) {
    if (said.says === 'socket') return this.#relaySockets[said.way].get(said.seat)?.follow(said.state)
    const { socket } = said
    // The relay has the socket too now. Close it here first, because only one of the two may read from it.
    this.#unconfirmed.get(socket)?.socket.destroy()
    this.#unconfirmed.delete(socket)
    this.#send({ does: 'open', socket })
  }
}
