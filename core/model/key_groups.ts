/**
 * Sets of devices that have a key together, known by a digest of their names. In a large channel the devices fall into groups
 * with a key each, and the channel's key is sealed to the groups: when somebody comes or goes, only one group changes.
 */
import type { ReadingDevice } from './community'
import { idValue } from './ids'

/** Up to so many devices a channel's key is sealed to each of them. */
const mostDirect = Number(globalThis.process?.env?.VELWYN_DIRECT_KEYS ?? 250)

export const isLarge = (readers: readonly ReadingDevice[]) => readers.length > mostDirect

/** Of a community with more members a page isn't told all before it can go on. */
export const isCrowd = (members: number) => members > mostDirect

/** What a set is the digest of. */
export const readersText = (readers: readonly ReadingDevice[]) => readers.map(({ name }) => name).join(' ')

/** The same devices can be a group and a channel's readers: their keys aren't the same. */
export const groupText = (group: readonly ReadingDevice[]) => `group ${readersText(group)}`

type Groups = readonly (readonly ReadingDevice[])[]

const known = new WeakMap<readonly ReadingDevice[], Groups>()
/** By their first devices: a group that is as it was stays the same list, and what is known of it holds. */
const earlier = new WeakMap<ReadingDevice, readonly ReadingDevice[]>()

const asBefore = (group: readonly ReadingDevice[]) => {
  const [first] = group
  const before = first && earlier.get(first)
  if (before?.length === group.length && before.every((reader, i) => reader === group[i])) return before
  if (first) earlier.set(first, group)
  return group
}

/** By the first seven bits of the account's id, so that a person's devices stay together. */
export const groupsOf = (readers: readonly ReadingDevice[]): Groups => {
  const found = known.get(readers)
  if (found) return found
  const groups = new Map<number, ReadingDevice[]>()
  for (const reader of readers) {
    const number = (idValue(reader.userId, 0) << 2) | (idValue(reader.userId, 1) >> 3)
    const group = groups.get(number)
    if (group) group.push(reader)
    else groups.set(number, [reader])
  }
  const made = [...groups].sort(([a], [b]) => a - b).map(([, group]) => asBefore(group))
  known.set(readers, made)
  return made
}
