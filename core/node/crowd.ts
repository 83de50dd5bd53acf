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
import type { Communities } from './communities'
import { type Rows, type StoredRow, sizeOf } from './rows'

/** As many as a window shows beside a channel, more or less. */
const firstMembers = 30
/**
 * Bytes in one part, more or less: whatever else has happened waits no longer than a page takes to read it. Each part is twice
 * the last one, since a newcomer asks for messages first.
 */
const [leastAtOnce, mostAtOnce] = [8 * 1024, 64 * 1024]
const readAtOnce = 20

/** Who somebody is comes before that they are there. */
const kinds: readonly Kind<unknown>[] = [profile, member]

export const hasCrowd = (community: Community) => isCrowd(community.all(member).size)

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

  /** The next part of all the others. */
  next() {
    const told: StoredRow[] = []
    let room = this.#size
    this.#size = Math.min(2 * room, mostAtOnce)
    while (room > 0) {
      const kind = kinds[this.#kind]
      if (!kind) break
      const some = this.rows.listAfter(this.communityId, kind, this.#id, readAtOnce)
      this.#id = some.at(-1)?.id ?? ''
      if (some.length === 0) this.#kind++
      for (const row of some) {
        room -= sizeOf(row)
        // whoever left isn't told of, and who was introduced is known
        if (row.value && !this.#known.has(row.id)) told.push(row)
      }
    }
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
