/**
 * Sends the members of a large community to one page: first those that it shows or needs, then all others in parts, after all
 * other news. So a new member can read immediately, even among twenty thousand.
 */
import { decode, optional, text } from '../../src/core_bridge/wire'
import type { Community } from '../model/community'
import { field, growing } from '../model/growing'
import { isCrowd } from '../model/key_groups'
import type { Kind } from '../model/kind'
import { member, Origin, profile, type SealedKey } from '../model/rows'
import { encodeOnce, type NewRow } from '../protocol/node_operations'
import type { Communities } from './communities'
import { asNews, type Rows, type StoredRow, sizeOf } from './rows'

/** About as many as a window shows beside a channel. */
const firstMembers = 30
/**
 * About how many bytes one part has: other news waits until the page has read it. Each part has twice the size of the one
 * before, because a new page asks for messages first.
 */
const [leastAtOnce, mostAtOnce] = [8 * 1024, 128 * 1024]
const rowsAtOnce = 20
/** After this many changes the parts are read again, since they would grow without end. */
const mostChanges = 1000
/** If more bytes than this have changed since the last part was sent, reading the parts again is quicker. */
const mostChangedBytes = 256 * 1024

/** The profile of a person is sent before the row that makes them a member. */
const kinds: readonly Kind<unknown>[] = [profile, member]

/** Counts everybody with a profile there: thousands may have been invited to a community that has few members. */
export const hasCrowd = (community: Community) => isCrowd(community.all(profile).size)

interface Part {
  readonly kind: number
  /** The part begins after the row with this id. */
  readonly after: string
  /** The id of the last row; undefined in the last part of a kind. */
  readonly last: string | undefined
  readonly rows: Map<string, StoredRow>
  /** The rows as they are sent to pages; undefined after one of them has changed. */
  encoded?: readonly NewRow[] | undefined
}

/** The members of a community in parts, shared by all pages that load them: each part is read and encoded only once. */
class Parts {
  readonly #parts = new Map<string, Part>()
  /** The parts contain all changes up to this number. */
  #upTo: number
  #changes = 0

  constructor(
    private readonly communityId: string,
    private readonly rows: Rows,
  ) {
    this.#upTo = rows.latest
  }

  find(kind: Kind<unknown>, after: string, size: number) {
    this.#takeChanges()
    const name = `${kind.number} ${after}`
    const part = this.#parts.get(name) ?? this.#read(kind, after, size)
    this.#parts.set(name, part)
    // members who have left aren't sent
    part.encoded ??= encodeOnce([...part.rows.values()].filter(({ value }) => value).map(asNews))
    return { encoded: part.encoded, last: part.last }
  }

  #takeChanges() {
    const { rows, upTo } = this.rows.changedAfter(this.communityId, this.#upTo, mostChangedBytes)
    this.#upTo = this.rows.latest
    this.#changes += rows.length
    if (upTo < this.#upTo || this.#changes > mostChanges) {
      this.#parts.clear()
      this.#changes = 0
    }
    for (const row of rows) {
      for (const part of this.#parts.values()) {
        const { kind, after, last, rows: partRows } = part
        if (kind !== row.kind || row.id <= after || (last !== undefined && row.id > last)) continue
        partRows.set(row.id, row)
        part.encoded = undefined
      }
    }
  }

  #read(kind: Kind<unknown>, after: string, size: number): Part {
    const rows = new Map<string, StoredRow>()
    let last: string | undefined = after
    for (let bytesLeft = size; bytesLeft > 0 && last !== undefined; ) {
      const some = this.rows.listAfter(this.communityId, kind, last, rowsAtOnce)
      for (const row of some) {
        rows.set(row.id, row)
        bytesLeft -= sizeOf(row)
      }
      last = some.at(-1)?.id
    }
    return { kind: kind.number, after, last, rows }
  }
}

const parts = new WeakMap<Community, Parts>()

export class Crowd {
  readonly #introduced = new Set<string>()
  /** Where the next part begins: at this kind, after the row with this id. */
  #kindIndex = 0
  #id = ''
  #size = leastAtOnce

  constructor(
    private readonly communityId: string,
    private readonly communities: Communities,
    private readonly rows: Rows,
  ) {}

  /** How many members there are in total; 0 once all were sent. */
  get totalWhileSending() {
    return this.#kindIndex < kinds.length ? this.#members.size : 0
  }

  get #members() {
    return this.communities.find(this.communityId)?.all(member) ?? new Map()
  }

  /**
   * The members that are sent first, up to a size. All bots are among them, because the page shows which encrypted channels
   * those on the node can read.
   */
  first(accountId: string, mostBytes: number) {
    const { ownerId = accountId } = this.communities.find(this.communityId)?.about ?? {}
    const bots = [...this.#members].flatMap(([id, { botKind }]) => (botKind === '' ? [] : id))
    return this.introduce([accountId, ownerId, ...bots, ...[...this.#members.keys()].slice(0, firstMembers)], mostBytes)
  }

  /**
   * The profiles and member rows of some people, except those that the page has already. It ends with the person who exceeds
   * the size: the next call continues from there.
   */
  introduce(people: Iterable<string>, size = Number.POSITIVE_INFINITY): readonly StoredRow[] {
    const introduced: StoredRow[] = []
    let bytesLeft = size
    for (const id of people) {
      if (bytesLeft <= 0) break
      if (this.#introduced.has(id)) continue
      this.#introduced.add(id)
      for (const row of kinds.flatMap((kind) => this.rows.find(this.communityId, kind, id) ?? [])) {
        introduced.push(row)
        bytesLeft -= sizeOf(row)
      }
    }
    return introduced
  }

  hasIntroduced(people: ReadonlySet<string>) {
    return [...people].every((id) => this.#introduced.has(id))
  }

  /** The next part of all members, including those that were introduced before. */
  next(): readonly NewRow[] {
    const kind = kinds[this.#kindIndex]
    const community = this.communities.find(this.communityId)
    if (!kind || !community) return []
    const all = parts.get(community) ?? new Parts(this.communityId, this.rows)
    parts.set(community, all)
    const { encoded, last } = all.find(kind, this.#id, this.#size)
    this.#size = Math.min(2 * this.#size, mostAtOnce)
    this.#id = last ?? ''
    if (last === undefined) this.#kindIndex++
    return encoded
  }
}

/** The fields that name the author: all kinds of rows that people write in a channel have them. */
const Authored = growing({ authorId: field(1, text), origin: field(10, optional(Origin)) })

/** The people whose profiles a page needs to check some rows of a channel: their authors, and who has made the keys. */
export const signersOf = (
  written: readonly StoredRow[],
  keyOf: (keyId: string) => Pick<SealedKey, 'makerId' | 'boxes'> | undefined,
) => {
  const people = new Set<string>()
  const keys = new Set<string>()
  const addKey = (keyId: string) => {
    if (keys.has(keyId)) return
    keys.add(keyId)
    const key = keyOf(keyId)
    if (key) people.add(key.makerId)
    // a large channel's key is sealed to the keys of groups
    for (const { holder } of key?.boxes ?? []) addKey(holder)
  }
  for (const { value, sealedWith } of written) {
    if (!value) continue
    const { authorId, origin } = decode(Authored, value)
    people.add(authorId)
    if (origin) people.add(origin.followedBy)
    for (const keyId of sealedWith?.split(' ') ?? []) addKey(keyId)
  }
  return people
}
