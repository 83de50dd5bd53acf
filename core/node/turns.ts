/**
 * The node's time, of which everybody needs a little. Whoever asks from an address that has lately taken much of it waits in a
 * line, from which those go first who took least. Others pass it by, and where nobody else asks nobody waits.
 */
import { minuteMs } from '../model/times'
import type { Holder } from './shares'

/** What isn't much, in milliseconds. Each second half of what somebody took is forgotten. */
const little = 50
const halvedMs = 1000
/** From the line, before the node hears what others have asked meanwhile. */
const atOnceMs = 10

class Taken {
  #ms = 0
  #at = 0
  /** Of one question, more or less. */
  usual = 0

  get ms() {
    return this.#ms * 0.5 ** ((performance.now() - this.#at) / halvedMs)
  }

  add(ms: number) {
    this.#ms = this.ms + ms
    this.#at = performance.now()
    this.usual += (ms - this.usual) / 4
  }
}

type Line = Map<string, (() => void)[]>

export class Turns {
  readonly #taken = new Map<string, Taken>()
  /** Who waits, by their addresses and accounts. */
  readonly #lines = new Map<string, Line>()

  constructor() {
    setInterval(() => {
      for (const [name, taken] of this.#taken) if (taken.ms < 1) this.#taken.delete(name)
    }, minuteMs).unref()
  }

  /** Nothing for whoever needn't wait. */
  wait({ from, accountId = '' }: Holder): Promise<void> | undefined {
    // what somebody asks keeps its order
    if (this.#of(from).ms < little && !this.#lines.get(from)?.has(accountId)) return undefined
    if (this.#lines.size === 0) this.#soon()
    const line: Line = this.#lines.get(from) ?? new Map()
    this.#lines.set(from, line)
    return new Promise((go) => {
      const waiting = line.get(accountId)
      if (waiting) waiting.push(go)
      else line.set(accountId, [go])
    })
  }

  /** Those who took least come first; what one of them asks keeps its order. */
  inOrder<T extends { readonly who: Holder | undefined }>(asked: readonly T[]): readonly T[] {
    const takenBy = new Map<string, number>()
    const takenByAddress = ({ who }: T) => {
      if (!who) return 0
      const known = takenBy.get(who.from) ?? this.#of(who.from).ms
      takenBy.set(who.from, known)
      return known
    }
    return asked.toSorted((one, other) => takenByAddress(one) - takenByAddress(other))
  }

  /** Does something in somebody's time. */
  spend<T>({ from, accountId = '' }: Holder, work: () => T): T {
    const began = performance.now()
    try {
      return work()
    } finally {
      const took = performance.now() - began
      for (const name of [from, `${from} ${accountId}`]) this.#of(name).add(took)
    }
  }

  #of(name: string) {
    const taken = this.#taken.get(name) ?? new Taken()
    this.#taken.set(name, taken)
    return taken
  }

  /** What went last is done by then, changes too, and what others asked is heard. */
  #soon() {
    setImmediate(() => setImmediate(() => this.#letSomeGo()))
  }

  #letSomeGo() {
    for (let room = atOnceMs; room > 0 && this.#lines.size > 0; ) {
      const from = this.#least(this.#lines, '')
      const line: Line = this.#lines.get(from) ?? new Map()
      const accountId = this.#least(line, `${from} `)
      const waiting = line.get(accountId) ?? []
      waiting.shift()?.()
      if (waiting.length === 0) line.delete(accountId)
      if (line.size === 0) this.#lines.delete(from)
      room -= Math.max(this.#of(from).usual, 0.01)
    }
    if (this.#lines.size > 0) this.#soon()
  }

  #least(names: ReadonlyMap<string, unknown>, before: string) {
    let [least = ''] = names.keys()
    for (const name of names.keys()) {
      if (this.#of(before + name).ms < this.#of(before + least).ms) least = name
    }
    return least
  }
}
