/**
 * The members of a large community, as one page gets to know them: at first those whom it shows or needs, then the others a part
 * at a time, behind all other news. So a newcomer reads at once, among twenty thousand too.
 */
import { decode, optional, text } from '../../src/core_bridge/wire'
import type { Community } from '../model/community'
import { field, growing } from '../model/growing'
import { isCrowd } from '../model/key_groups'
import type { Kind } from '../model/kind'
import { member, Origin, profile, type SealedKey } from '../model/rows'
import { type NewRow, toldOften } from '../protocol/node_operations'
import type { Communities } from './communities'
import { asNews, type Rows, type StoredRow, sizeOf } from './rows'

/** As many as a window shows beside a channel, more or less. */
const firstMembers = 30
/**
 * Bytes in one part, more or less: whatever else has happened waits no longer than a page takes to read it. Each part is twice
 * the last one, since a newcomer asks for messages first.
 */
const [leastAtOnce, mostAtOnce] = [8 * 1024, 128 * 1024]
const readAtOnce = 20
/** After so many changes parts are read anew, or they might grow without end. */
const mostChanges = 1000
/** Of changes that come together, in bytes: for more, reading anew is quicker. */
const mostTogether = 256 * 1024

/** Who somebody is comes before that they are there. */
const kinds: readonly Kind<unknown>[] = [profile, member]

export const hasCrowd = (community: Community) => isCrowd(community.all(member).size)

interface Part {
  readonly kind: number
  /** It begins behind this row. */
  readonly after: string
  /** Nothing with the last part of a kind. */
  readonly last: string | undefined
  readonly rows: Map<string, StoredRow>
  /** As pages are told it, until something changes in it. */
  told?: readonly NewRow[] | undefined
}

/** All people of a community as those are told who come: what is the same for the next of them is read and written once. */
class Parts {
  readonly #parts = new Map<string, Part>()
  /** The changes up to this one are in them. */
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
    // whoever left isn't told of
    part.told ??= toldOften([...part.rows.values()].filter(({ value }) => value).map(asNews))
    return { told: part.told, last: part.last }
  }

  #takeChanges() {
    const { rows, upTo } = this.rows.changedAfter(this.communityId, this.#upTo, mostTogether)
    this.#upTo = this.rows.latest
    this.#changes += rows.length
    if (upTo < this.#upTo || this.#changes > mostChanges) {
      this.#parts.clear()
      this.#changes = 0
    }
    for (const row of rows) {
      for (const part of this.#parts.values()) {
        const { kind, after, last, rows: known } = part
        if (kind !== row.kind || row.id <= after || (last !== undefined && row.id > last)) continue
        known.set(row.id, row)
        part.told = undefined
      }
    }
  }

  #read(kind: Kind<unknown>, after: string, size: number): Part {
    const rows = new Map<string, StoredRow>()
    let last: string | undefined = after
    for (let room = size; room > 0 && last !== undefined; ) {
      const some = this.rows.listAfter(this.communityId, kind, last, readAtOnce)
      for (const row of some) {
        rows.set(row.id, row)
        room -= sizeOf(row)
      }
      last = some.at(-1)?.id
    }
    return { kind: kind.number, after, last, rows }
  }
}

const parts = new WeakMap<Community, Parts>()

export class Crowd {
  readonly #known = new Set<string>()
  /** The row that was told last. */
  #kind = 0
  #id = ''
  #size = leastAtOnce

  constructor(
    private readonly communityId: string,
    private readonly communities: Communities,
    private readonly rows: Rows,
  ) {}

  /** How many there are; 0 once all were told. */
  get members() {
    return this.#kind < kinds.length ? this.#members.size : 0
  }

  get #members() {
    return this.communities.find(this.communityId)?.all(member) ?? new Map()
  }

  /** Those who are there first. Bots are among them: whether the server can read a channel is never left open. */
  first(accountId: string) {
    const { ownerId = accountId } = this.communities.find(this.communityId)?.about ?? {}
    const bots = [...this.#members].flatMap(([id, { botKind }]) => (botKind === '' ? [] : id))
    return this.introduce([accountId, ownerId, ...bots, ...[...this.#members.keys()].slice(0, firstMembers)])
  }

  /** What a page has to know of some people, unless it does. */
  introduce(people: Iterable<string>): readonly StoredRow[] {
    const strangers = [...new Set(people)].filter((id) => !this.#known.has(id))
    for (const id of strangers) this.#known.add(id)
    return strangers.flatMap((id) => kinds.flatMap((kind) => this.rows.find(this.communityId, kind, id) ?? []))
  }

  /** The next part of all, those who were introduced among them. */
  next(): readonly NewRow[] {
    const kind = kinds[this.#kind]
    const community = this.communities.find(this.communityId)
    if (!kind || !community) return []
    const all = parts.get(community) ?? new Parts(this.communityId, this.rows)
    parts.set(community, all)
    const { told, last } = all.find(kind, this.#id, this.#size)
    this.#size = Math.min(2 * this.#size, mostAtOnce)
    this.#id = last ?? ''
    if (last === undefined) this.#kind++
    return told
  }
}

/** Who says something, as all that is written in a channel begins. */
const Spoken = growing({ authorId: field(1, text), origin: field(10, optional(Origin)) })

/** Those without whose profiles a page can't tell whether something written is true. */
export const speakersOf = (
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
    // a large channel's key is sealed to those of groups
    for (const { holder } of key?.boxes ?? []) addKey(holder)
  }
  for (const { value, sealedWith } of written) {
    if (!value) continue
    const { authorId, origin } = decode(Spoken, value)
    people.add(authorId)
    if (origin) people.add(origin.followedBy)
    for (const keyId of sealedWith?.split(' ') ?? []) addKey(keyId)
  }
  return people
}
