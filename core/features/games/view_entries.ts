/**
 * A view as the members that it consists of, each as JSON: so a table tells only what has changed. Every object on the table
 * is a member of its own.
 */
import type { RoomKey } from '../../../src/games/model/games'
import { Obj } from '../../../src/games/model/objects'
import { decodeTableView, encodeTableView, type TableView } from '../../../src/games/model/table_view'
import type { ViewEntry } from './model'

export type Entries = ReadonlyMap<string, string>

const objectName = 'object '

/** An object is another one when it has changed, and lies on one table alone. */
const written = new WeakMap<Obj, string>()

/** `replaced` gives references to pictures the form in which others understand them. */
export const entriesOf = ({ objects, ...view }: TableView, replaced: (reference: string) => string): Entries => {
  const write = (value: unknown) =>
    JSON.stringify(value, (_name, part) =>
      typeof part === 'string' && part.startsWith('piece:') ? replaced(part) : part,
    )
  const members: Readonly<Record<string, unknown>> = Object(encodeTableView({ ...view, objects: new Map() }))
  const entries = new Map<string, string>()
  for (const [name, value] of Object.entries(members)) if (name !== 'objects') entries.set(name, write(value))
  for (const [id, object] of objects) {
    const known = written.get(object) ?? write(Obj.write(object))
    written.set(object, known)
    entries.set(`${objectName}${id}`, known)
  }
  return entries
}

const mostEntries = 2000
/** With their names. A full table with a note on every piece has half of that. */
const largestView = 2 * 1024 ** 2

/** What a page was told of a view: whoever runs the table fills no other page's memory. What is too much is left out. */
export class HeardEntries extends Map<string, string> {
  #size = 0

  override set(name: string, value: string) {
    const size = this.#size - this.#sizeOf(name) + name.length + value.length
    if (size > largestView || this.size >= mostEntries) return this
    this.#size = size
    return super.set(name, value)
  }

  override delete(name: string) {
    this.#size -= this.#sizeOf(name)
    return super.delete(name)
  }

  override clear() {
    this.#size = 0
    super.clear()
  }

  #sizeOf(name: string) {
    const value = this.get(name)
    return value === undefined ? 0 : name.length + value.length
  }
}

/** What makes one view of the other, up to a size; then `told` is what the other side has. */
export const changesOf = (told: Map<string, string>, now: Entries, mostBytes: number) => {
  const changed: ViewEntry[] = []
  let size = 0
  for (const name of [...told.keys()]) {
    if (now.has(name)) continue
    told.delete(name)
    changed.push({ name, value: undefined })
  }
  for (const [name, value] of now) {
    if (told.get(name) === value) continue
    if (size > mostBytes) return { changed, unfinished: true }
    size += name.length + value.length
    told.set(name, value)
    changed.push({ name, value })
  }
  return { changed, unfinished: false }
}

/** Clocks stand still while nobody runs the table. */
export const paused = ({ chess, ...view }: TableView, now: number): TableView => {
  if (!chess?.runningSince) return { ...view, chess }
  const { whiteToMove, runningSince, whiteMs, blackMs } = chess
  const left = Math.max(0, (whiteToMove ? whiteMs : blackMs) - (now - runningSince))
  return { ...view, chess: { ...chess, runningSince: undefined, [whiteToMove ? 'whiteMs' : 'blackMs']: left } }
}

/** The view that such members make; throws where they make none. Its times are moved onto this page's clock. */
export const viewOf = (room: RoomKey, entries: Entries, behindMs: number): TableView => {
  const members: string[] = []
  const objects: string[] = []
  for (const [name, value] of entries) {
    if (name.startsWith(objectName)) objects.push(value)
    else members.push(`${JSON.stringify(name)}:${value}`)
  }
  const view = decodeTableView(room, `{${members.join()},"objects":[${objects.join()}]}`, '')
  const { chess, poker } = view
  const moved = (time: number | undefined) => time && time + behindMs
  return {
    ...view,
    chess: chess && { ...chess, runningSince: moved(chess.runningSince) },
    poker: poker && { ...poker, turnEndsAt: moved(poker.turnEndsAt) },
  }
}
