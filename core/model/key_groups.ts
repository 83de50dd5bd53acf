/**
 * Sets of devices that share a key. A set's name is a digest of the names of its devices. In a large channel the devices are
 * divided into groups with a key each, and the channel's key is sealed to the groups, so that only one group changes when
 * somebody joins or leaves.
 */
import type { ReadingDevice } from './community'
import { idValue } from './ids'

/** A channel with more devices than this has groups, and a community with more members is a crowd. A test lowers it. */
const mostInSmall = Number(globalThis.process?.env?.VELWYN_DIRECT_KEYS ?? 250)

export const isLarge = (readers: readonly ReadingDevice[]) => readers.length > mostInSmall

/** Whether a community has so many members that pages get them last, after everything else. */
export const isCrowd = (members: number) => members > mostInSmall

/** The text whose digest is the name of a set. */
export const readersText = (readers: readonly ReadingDevice[]) => readers.map(({ name }) => name).join(' ')

/** The same for a group. It differs, because a group with the same devices as a channel has another key. */
export const groupText = (group: readonly ReadingDevice[]) => `group ${readersText(group)}`

/** Only a group's key has a public half. */
export const isGroupKey = ({ publicKey }: { readonly publicKey: Uint8Array }) => publicKey.length > 0

type Groups = readonly (readonly ReadingDevice[])[]

const groupsByReaders = new WeakMap<readonly ReadingDevice[], Groups>()
/**
 * Earlier groups, by their first device. An unchanged group stays the same array, so that what is cached for it remains valid.
 */
const earlierGroups = new WeakMap<ReadingDevice, readonly ReadingDevice[]>()

const reuseEarlier = (group: readonly ReadingDevice[]) => {
  const [first] = group
  const before = first && earlierGroups.get(first)
  if (before?.length === group.length && before.every((reader, i) => reader === group[i])) return before
  if (first) earlierGroups.set(first, group)
  return group
}

/**
 * A group that has so many devices is full, and the next people begin another one: its key has to fit into one message. Even the
 * largest communities have smaller groups, but somebody could fill one with accounts that have hundreds of devices.
 */
const mostInGroup = 5000

/** Divides devices by the first seven bits of the account's id, so that a person's devices stay together. */
export const groupsOf = (readers: readonly ReadingDevice[]): Groups => {
  const cached = groupsByReaders.get(readers)
  if (cached) return cached
  const groups: [number: number, group: ReadingDevice[]][] = []
  const latest = new Map<number, ReadingDevice[]>()
  for (const reader of readers) {
    const number = (idValue(reader.userId, 0) << 2) | (idValue(reader.userId, 1) >> 3)
    const group = latest.get(number)
    const isFull = group && group.length >= mostInGroup && group.at(-1)?.userId !== reader.userId
    if (group && !isFull) {
      group.push(reader)
      continue
    }
    const next = [reader]
    latest.set(number, next)
    groups.push([number, next])
  }
  const sorted = groups.sort(([a], [b]) => a - b).map(([, group]) => reuseEarlier(group))
  groupsByReaders.set(readers, sorted)
  return sorted
}
