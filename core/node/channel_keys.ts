/**
 * Which keys the readers of channels have. The node holds them only as they were sealed, and keeps the first one for each set of
 * devices.
 */
import { ChannelRight, type Community, mayInChannel, type ReadingDevice } from '../model/community'
import { isId } from '../model/ids'
import { groupsOf, groupText, isLarge, readersText } from '../model/key_groups'
import { officeScope } from '../model/kind'
import { groupedKey, type KeyBox, presentKey, type SealedKey, sealedKey } from '../model/rows'
import type { NamedKey } from '../model/sealing'
import { hourMs } from '../model/times'
import type { NewKey } from '../protocol/node_operations'
import type { SignedIn } from './connection'
import type { HomeNode } from './home_node'
import { demand } from './rules'
import { digestId } from './signatures'

/** Whoever gets rubbish again and again can't make the others' pages work for it without end. */
const replacedAnHour = 300

const names = new WeakMap<readonly ReadingDevice[], string>()

const nameOf = (devices: readonly ReadingDevice[], write: typeof readersText) => {
  const known = names.get(devices) ?? digestId(write(devices))
  names.set(devices, known)
  return known
}

/** The names of a channel's readers and of the groups they fall into. */
export const namesOfReaders = (readers: readonly ReadingDevice[]) => [
  nameOf(readers, readersText),
  ...(isLarge(readers) ? groupsOf(readers).map((group) => nameOf(group, groupText)) : []),
]

/** Nothing where a group has none, or not all of its devices have it. */
type KeysOfGroups = readonly (NamedKey | undefined)[]

export class ChannelKeys {
  /** The keys that all of some readers were found to have. */
  #held = new WeakMap<readonly ReadingDevice[], string>()
  /** What others see of the keys of groups, which their devices have until one of them is another. */
  readonly #heldByGroups = new WeakMap<readonly ReadingDevice[], NamedKey>()

  constructor(private readonly node: HomeNode) {}

  /** The key of those who may read a channel now. The first one made for them is kept, unless it is replaced by name. */
  present(community: Community, channelId: string, offered: NewKey | undefined, who: SignedIn) {
    const readers = community.readers(channelId)
    const name = nameOf(readers, readersText)
    const groups = offered && isLarge(readers) ? this.#ofGroups(community, readers) : undefined
    const known = this.#known(community, readers, groups)
    if (!offered || offered.readers !== name || (known !== undefined && offered.replaces !== known)) return known
    const holders = groups?.map((key) => key?.id) ?? readers.map(({ device }) => device.id)
    // sealed to a group's key that isn't there any more, or to devices that have gone
    if (offered.boxes.length !== holders.length || offered.boxes.some(({ holder }, i) => holder !== holders[i]))
      return known
    this.#keep(community, offered, who, known, isLarge(readers) ? [] : readers)
    return offered.id
  }

  /** Keeps the key of a group of a channel's readers, or the channel's own. */
  offer(community: Community, channelId: string, offered: NewKey, who: SignedIn) {
    if (offered.publicKey.length === 0) {
      this.present(community, channelId, offered, who)
      return
    }
    const readers = community.readers(channelId)
    const group = groupsOf(readers).find((one) => nameOf(one, groupText) === offered.readers)
    if (!group || offered.boxes.length !== group.length) return
    if (offered.boxes.some(({ holder }, i) => holder !== group[i]?.device.id)) return
    const known = this.#ofGroup(community, group)
    if (known && (offered.replaces !== known.id || !this.#mayReplace(community, channelId, known, group, who))) return
    this.#keep(community, offered, who, known?.id, group)
  }

  /** What a page needs to write into a large channel: its key if there is one, and the public halves of the groups' keys. */
  find(community: Community, channelId: string, { accountId, deviceId }: SignedIn) {
    const readers = community.readers(channelId)
    const held = this.#ofGroups(community, readers)
    const id = this.#known(community, readers, held)
    const own = groupsOf(readers).findIndex((group) => group.some(({ userId }) => userId === accountId))
    const isHeld = (keyId: string) => keyId === held[own]?.id && this.#has(accountId, deviceId, keyId)
    const channel = id === undefined ? undefined : this.node.groupedKeys.find(community.id, id, isHeld)
    const groups = held.flatMap((known, i) => {
      const mine = known && i === own ? this.node.rows.read(accountId, sealedKey, known.id) : undefined
      return known ? { id: known.id, key: mine ?? known.key } : []
    })
    return { channel, groups }
  }

  #has(accountId: string, deviceId: string, keyId: string) {
    return this.node.rows.read(accountId, sealedKey, keyId)?.boxes.some(({ holder }) => holder === deviceId) ?? false
  }

  /** The key that a channel's readers have, all of them. */
  #known(community: Community, readers: readonly ReadingDevice[], groups?: KeysOfGroups) {
    const latest = this.#latest(community, nameOf(readers, readersText))
    if (latest === undefined || this.#held.get(readers) === latest) return latest
    const isHeld = isLarge(readers)
      ? this.#isSealedTo(groups ?? this.#ofGroups(community, readers), latest, community)
      : this.#isHeld(latest, community, readers)
    if (!isHeld) return undefined
    this.#held.set(readers, latest)
    return latest
  }

  #ofGroups(community: Community, readers: readonly ReadingDevice[]): KeysOfGroups {
    return groupsOf(readers).map((group) => this.#ofGroup(community, group))
  }

  #ofGroup(community: Community, group: readonly ReadingDevice[]) {
    const id = this.#latest(community, nameOf(group, groupText))
    if (id === undefined) return undefined
    const known = this.#heldByGroups.get(group)
    if (known?.id === id) return known
    // those who have still to come bring theirs along
    const holder = this.#isHeld(id, community, group)
      ? group.find(({ userId }) => this.node.rows.find(userId, sealedKey, id))
      : undefined
    const key = holder && this.node.rows.read(holder.userId, sealedKey, id)
    if (!key) return undefined
    const held = { id, key: { ...key, boxes: [], passedOn: [] } }
    this.#heldByGroups.set(group, held)
    return held
  }

  #latest(community: Community, name: string) {
    return this.node.rows.read(officeScope(community.id), presentKey, name)?.keyId
  }

  #isSealedTo(groups: KeysOfGroups, keyId: string, community: Community) {
    const holders = new Set(groups.map((key) => key?.id))
    const boxes = this.node.groupedKeys.find(community.id, keyId, (holder) => holders.has(holder))?.key.boxes
    return boxes?.length === holders.size
  }

  /** A group's own devices replace its key, or anybody once whoever made it doesn't read the channel. */
  #mayReplace(
    community: Community,
    channelId: string,
    { key }: NamedKey,
    group: readonly ReadingDevice[],
    who: SignedIn,
  ) {
    if (group.some(({ device }) => device.id === who.deviceId)) return true
    return !mayInChannel(community, channelId, key.makerId, ChannelRight.view)
  }

  #keep(
    community: Community,
    offered: NewKey,
    { accountId, deviceId }: SignedIn,
    replaced: string | undefined,
    devices: readonly ReadingDevice[],
  ) {
    const { rows, rates } = this.node
    if (replaced !== undefined) {
      rates.demand(`${accountId} replaces keys`, replacedAnHour, hourMs, 'too many requests; slow down')
    }
    const { id, readers, signature, sealedWith, boxes, publicKey } = offered
    const office = officeScope(community.id)
    const byPerson = new Map<string, KeyBox[]>()
    for (const [i, { userId }] of devices.entries()) {
      const box = boxes[i]
      if (box) byPerson.set(userId, [...(byPerson.get(userId) ?? []), box])
    }
    // a key that somebody holds already is never overwritten
    const isNew =
      !rows.find(office, groupedKey, id) && [...byPerson.keys()].every((userId) => !rows.find(userId, sealedKey, id))
    demand(isNew && isId(id), 'bad key')
    const made = {
      communityId: community.id,
      readers,
      makerId: accountId,
      makerDevice: deviceId,
      signature,
      sealedWith,
    }
    const key: SealedKey = { ...made, boxes, number: rows.latest, publicKey, passedOn: [] }
    for (const [userId, own] of byPerson) rows.put(userId, sealedKey, id, { ...key, boxes: own })
    if (devices.length === 0) rows.put(office, groupedKey, id, key)
    rows.put(office, presentKey, readers, { keyId: id })
    // what is sealed to a group's earlier key isn't held by all any more
    if (publicKey.length > 0) this.#held = new WeakMap()
  }

  /**
   * Somebody who joined again after the community had moved here was never given the keys from before. Those who have
   * still to come after it bring theirs along.
   */
  #isHeld(keyId: string, community: Community, devices: readonly ReadingDevice[]) {
    const { rows, people } = this.node
    return devices.every(({ userId }) => rows.find(userId, sealedKey, keyId) || !people.isIn(community, userId))
  }
}
