/**
 * The node's side of its relay: starts the process that passes on sound and pictures, hands it the sockets of those who talk,
 * and tells it who gets what from whom. If it dies it is started again, and pages come back by themselves.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import type { IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import { isDeepStrictEqual } from 'node:util'
import type { Said, SocketState, Talk, Told, Way } from '../relay/told'
import { Tickets } from './tickets'

/** A lost connection is back within this time, or its person has gone. */
const awayMs = 10_000
/** One that can't live takes no more than a part of the machine. */
const betweenStartsMs = 1000
/** What can't be told any more is told to the next one. */
const startedAgain = () => {}

/** Somebody's socket for sound or pictures, also while it is awaited. */
class RelaySocket {
  #isOpen = false
  #patience: NodeJS.Timeout | undefined

  constructor(
    readonly seat: number,
    readonly way: Way,
    private readonly gone: () => void,
  ) {}

  /** Who asks for ticket after ticket has no more time. */
  await() {
    if (!this.#isOpen) this.#patience ??= setTimeout(this.gone, awayMs).unref()
  }

  follow(state: SocketState) {
    this.#isOpen = state === 'open'
    this.forget()
    if (state === 'closed') this.gone()
    else this.await()
  }

  forget() {
    clearTimeout(this.#patience)
    this.#patience = undefined
  }
}

export class Relay {
  readonly #tickets = new Tickets<RelaySocket>()
  /** By the seats of their people. */
  readonly #lines: Readonly<Record<Way, Map<number, RelaySocket>>> = { sound: new Map(), pictures: new Map() }
  /** As they were told last, by their rooms. */
  readonly #talks = new Map<string, Talk>()
  /** Sockets that no process has taken yet: if one dies they go to the next. */
  readonly #leaving = new Map<number, { readonly socket: Socket; readonly told: Told }>()
  #sockets = 0
  #process: ChildProcess | undefined

  start(program: string, voicePort: number) {
    const startedAt = performance.now()
    const relay = spawn(process.execPath, [program, String(voicePort)], {
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      // the node has no console there, so this one would get a window of its own
      windowsHide: true,
    })
    this.#process = relay
    relay.on('message', (said: Said) => this.#hear(said))
    relay.on('error', console.error)
    relay.on('close', () => {
      for (const lines of Object.values(this.#lines)) for (const line of lines.values()) line.follow('lost')
      setTimeout(() => this.start(program, voicePort), startedAt + betweenStartsMs - performance.now())
    })
    for (const talk of this.#talks.values()) this.#tell({ does: 'talk', ...talk })
    for (const { told, socket } of this.#leaving.values()) this.#tell(told, socket)
  }

  /** Lets somebody open a socket soon. If it doesn't come, or is lost and doesn't come back, they have gone. */
  ticketFor(way: Way, seat: number, gone: () => void) {
    const line = this.#lines[way].get(seat) ?? new RelaySocket(seat, way, gone)
    this.#lines[way].set(seat, line)
    line.await()
    return this.#tickets.give(line)
  }

  /** Takes a socket that came with a ticket. */
  take(socket: Socket, { method, url, headers }: IncomingMessage, ticket: string) {
    const line = this.#tickets.take(ticket)
    if (!line) return socket.destroy()
    const { seat, way } = line
    const number = ++this.#sockets
    const told: Told = { does: 'take', socket: number, seat, way, request: { method, url, headers } }
    this.#leaving.set(number, { socket, told })
    this.#tell(told, socket)
  }

  /** From now on a talk is like this. */
  tell(talk: Talk) {
    const before = this.#talks.get(talk.room)
    if (isDeepStrictEqual(before, talk)) return
    if (talk.seats.length > 0) this.#talks.set(talk.room, talk)
    else this.#talks.delete(talk.room)
    for (const seat of before?.seats ?? []) if (!talk.seats.includes(seat)) this.#forget(seat)
    this.#tell({ does: 'talk', ...talk })
  }

  /** Somebody begins to watch a stream, or has lost track of it. */
  watch(watcher: number, from: number, stream: number) {
    this.#tell({ does: 'watch', watcher, from, stream })
  }

  #forget(seat: number) {
    for (const lines of Object.values(this.#lines)) {
      lines.get(seat)?.forget()
      lines.delete(seat)
    }
  }

  #tell(told: Told, socket?: Socket) {
    if (this.#process?.connected) this.#process.send(told, socket, { keepOpen: true }, startedAgain)
  }

  #hear(said: Said) {
    if (said.says === 'socket') return this.#lines[said.way].get(said.seat)?.follow(said.state)
    const { socket } = said
    this.#leaving.get(socket)?.socket.destroy()
    this.#leaving.delete(socket)
    this.#tell({ does: 'open', socket })
  }
}
