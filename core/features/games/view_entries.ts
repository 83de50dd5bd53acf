/**
 * Splits a view into entries: its fields and the objects on the table, each as JSON. So only those that have changed have to be
 * sent.
 */
import type { RoomKey } from '../../../src/games/model/games'
import { Obj } from '../../../src/games/model/objects'
import { decodeTableView, encodeTableView, type TableView } from '../../../src/games/model/table_view'
import type { ViewEntry } from './model'

export type Entries = ReadonlyMap<string, string>

const objectPrefix = 'object '

/**
 * The JSON of each object, so that it is made once for all people at its table: references are replaced in the same way for all
 * of them. An object that changes is replaced by a new one.
 */
const objectJson = new WeakMap<Obj, string>()

/** `replaceReference` turns references to pictures into a form that other devices understand. */
export const entriesOf = (
  { objects, ...view }: TableView,
  replaceReference: (reference: string) => string,
): Entries => {
  const write = (value: unknown) =>
    JSON.stringify(value, (_name, part) =>
      typeof part === 'string' && part.startsWith('piece:') ? replaceReference(part) : part,
    )
  const fields = encodeTableView({ ...view, objects: new Map() })
  const entries = new Map<string, string>()
  for (const [name, value] of Object.entries(fields)) if (name !== 'objects') entries.set(name, write(value))
  for (const [id, object] of objects) {
    const json = objectJson.get(object) ?? write(Obj.write(object))
    objectJson.set(object, json)
    entries.set(`${objectPrefix}${id}`, json)
  }
  return entries
}

/** Twice as many as a full table has. */
const mostEntries = 2000
/** In characters, with the names of entries. A full table with a note on every piece has half of that. */
const largestView = 2 * 1024 ** 2

/**
 * The entries of a view that another device sends. What exceeds the limits is left out, so that a manipulated page can't fill
 * this one's memory.
 */
export class ReceivedEntries extends Map<string, string> {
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

/** The changes from `sent` to `now`, up to a size. Afterwards `sent` contains what the other side has. */
export const changesOf = (sent: Map<string, string>, now: Entries, mostBytes: number) => {
  const changed: ViewEntry[] = []
  let size = 0
  for (const name of [...sent.keys()]) {
    if (now.has(name)) continue
    sent.delete(name)
    changed.push({ name, value: undefined })
  }
  for (const [name, value] of now) {
    if (sent.get(name) === value) continue
    if (size > mostBytes) return { changed, unfinished: true }
    size += name.length + value.length
    sent.set(name, value)
    changed.push({ name, value })
  }
  return { changed, unfinished: false }
}

/** Stops the clock of a chess game while the table's starter is away. */
export const withStoppedClock = ({ chess, ...view }: TableView, awaySince: number): TableView => {
  if (!chess?.runningSince) return { ...view, chess }
  const { whiteToMove, runningSince, whiteMs, blackMs } = chess
  const leftMs = Math.max(0, (whiteToMove ? whiteMs : blackMs) - (awaySince - runningSince))
  return { ...view, chess: { ...chess, runningSince: undefined, [whiteToMove ? 'whiteMs' : 'blackMs']: leftMs } }
}

/** Makes a view of its entries, or throws if they aren't valid. Times are converted from the starter's clock to this page's. */
export const viewOf = (room: RoomKey, entries: Entries, clockDifferenceMs: number): TableView => {
  const fields: string[] = []
  const objects: string[] = []
  for (const [name, value] of entries) {
    if (name.startsWith(objectPrefix)) objects.push(value)
    else fields.push(`${JSON.stringify(name)}:${value}`)
  }
  // the screen adds the title itself
  const roomTitle = ''
  const view = decodeTableView(room, `{${fields.join()},"objects":[${objects.join()}]}`, roomTitle)
  const { chess, poker } = view
  const toOwnClock = (time: number | undefined) => time && time + clockDifferenceMs
  return {
    ...view,
    chess: chess && { ...chess, runningSince: toOwnClock(chess.runningSince) },
    poker: poker && { ...poker, turnEndsAt: toOwnClock(poker.turnEndsAt) },
  }
}
