/**
 * Which keys the readers of channels have. The node has only sealed keys, and can't open them. Each set of devices keeps
 * its first key, until one of them can't open it and replaces it.
 */
import { ChannelRight, type Community, mayInChannel, type ReadingDevice } from '../model/community'
import { isId } from '../model/ids'
import { groupsOf, groupText, isGroupKey, isLarge, readersText } from '../model/key_groups'
import { officeScope, waitingScope } from '../model/kind'
import { groupedKey, type KeyBox, presentKey, type SealedKey, sealedKey } from '../model/rows'
import type { NamedKey } from '../model/sealing'
import { dayMs, hourMs } from '../model/times'
import type { NewKey } from '../protocol/node_operations'
import type { SignedIn } from './connection'
import type { HomeNode } from './home_node'
import { demand } from './rules'
import { digestId } from './signatures'

/**
 * Pages replace keys that they can't open. This limit is for somebody who claims that again and again, to keep the others'
 * pages busy.
 */
const replacedAnHour = 300
/**
 * For one account, and for one address because accounts are free. A new key is made when somebody writes after the readers have
 * changed. All of them store it for good, and their pages read all keys when they start.
 */
const madeADay = 20_000

const names = new WeakMap<readonly ReadingDevice[], string>()

const nameOf = (devices: readonly ReadingDevice[], write: typeof readersText) => {
  const name = names.get(devices) ?? digestId(write(devices))
  names.set(devices, name)
  return name
}

/** The name of a channel's readers, and in a large channel those of their groups. */
export const namesOfReaders = (readers: readonly ReadingDevice[]) => [
  nameOf(readers, readersText),
  ...(isLarge(readers) ? groupsOf(readers).map((group) => nameOf(group, groupText)) : []),
]

/** Whether a key is sealed to exactly these devices or groups. */
const isSealedTo = ({ boxes }: NewKey, holders: readonly (string | undefined)[]) =>
  boxes.length === holders.length && boxes.every(({ holder }, i) => holder === holders[i])

/** Undefined for a group that has no key, or if not all of its devices have it. */
type KeysOfGroups = readonly (NamedKey | undefined)[]

export class ChannelKeys {
  /** Caches the id of the key that all of these readers have. */
  #currentKeys = new WeakMap<readonly ReadingDevice[], string>()
  /**
   * Caches the keys of groups, without their boxes. A group whose devices change is another array, so its entry is never stale.
   */
  readonly #cachedGroupKeys = new WeakMap<readonly ReadingDevice[], NamedKey>()

  constructor(private readonly node: HomeNode) {}

  /**
   * Stores an offered key if those who may read a channel now have none, or if it names theirs as replaced. Returns the id of
   * the key that they have then.
   */
  updateKey(community: Community, channelId: string, offered: NewKey | undefined, who: SignedIn) {
    const readers = community.readers(channelId)
    const name = nameOf(readers, readersText)
    const groups = offered && isLarge(readers) ? this.#groupKeysOf(community, readers) : undefined
    const existing = this.#currentKeyId(community, readers, groups)
    if (!offered || offered.readers !== name || (existing !== undefined && offered.replaces !== existing))
      return existing
    const holders = groups?.map((key) => key?.id) ?? readers.map(({ device }) => device.id)
    // the page may know former keys of groups, or devices that can't read the channel any more
    if (!isSealedTo(offered, holders)) return existing
    this.#store(community, offered, who, existing, isLarge(readers) ? undefined : readers)
    return offered.id
  }

  /** Stores a new key of a channel, or of a group of its readers. */
  offer(community: Community, channelId: string, offered: NewKey, who: SignedIn) {
    if (!isGroupKey(offered)) {
      this.updateKey(community, channelId, offered, who)
      return
    }
    const readers = community.readers(channelId)
    const group = groupsOf(readers).find((one) => nameOf(one, groupText) === offered.readers)
    const deviceIds = group?.map(({ device }) => device.id) ?? []
    if (!group || !isSealedTo(offered, deviceIds)) return
    const existing = this.#groupKeyOf(community, group)
    if (existing && (offered.replaces !== existing.id || !this.#mayReplace(community, channelId, existing, group, who)))
      return
    this.#store(community, offered, who, existing?.id, group)
  }

  /** What a page needs to write in a large channel: its key if there is one, and the public halves of the groups' keys. */
  find(community: Community, channelId: string, { accountId, deviceId }: SignedIn) {
    const readers = community.readers(channelId)
    const groupKeys = this.#groupKeysOf(community, readers)
    const id = this.#currentKeyId(community, readers, groupKeys)
    // a group contains all devices of an account, or none
    const ownGroup = groupsOf(readers).findIndex((group) => group.some(({ userId }) => userId === accountId))
    const isHeld = (keyId: string) => keyId === groupKeys[ownGroup]?.id && this.#has(accountId, deviceId, keyId)
    const channel = id === undefined ? undefined : this.node.groupedKeys.find(community.id, id, isHeld)
    const groups = groupKeys.flatMap((groupKey, i) => {
      if (!groupKey) return []
      const own = i === ownGroup ? this.node.rows.read(accountId, sealedKey, groupKey.id) : undefined
      return { id: groupKey.id, key: own ?? groupKey.key }
    })
    return { channel, groups }
  }

  #has(accountId: string, deviceId: string, keyId: string) {
    return this.node.rows.read(accountId, sealedKey, keyId)?.boxes.some(({ holder }) => holder === deviceId) ?? false
  }

  /** The id of the key that all readers of a channel have. */
  #currentKeyId(community: Community, readers: readonly ReadingDevice[], groups?: KeysOfGroups) {
    const latest = this.#latestKeyId(community, nameOf(readers, readersText))
    if (latest === undefined || this.#currentKeys.get(readers) === latest) return latest
    const isHeld = isLarge(readers)
      ? this.#isSealedToGroups(groups ?? this.#groupKeysOf(community, readers), latest, community)
      : this.#haveKey(latest, community, readers)
    if (!isHeld) return undefined
    this.#currentKeys.set(readers, latest)
    return latest
  }

  #groupKeysOf(community: Community, readers: readonly ReadingDevice[]): KeysOfGroups {
    return groupsOf(readers).map((group) => this.#groupKeyOf(community, group))
  }

  #groupKeyOf(community: Community, group: readonly ReadingDevice[]) {
    const id = this.#latestKeyId(community, nameOf(group, groupText))
    if (id === undefined) return undefined
    const existing = this.#cachedGroupKeys.get(group)
    if (existing?.id === id) return existing
    // some members may not have the key, because they haven't followed the community here yet: take it from one who has
    const scope = this.#haveKey(id, community, group)
      ? group
          .map(({ userId }) => this.#scopeFor(community, userId))
          .find((one) => this.node.rows.find(one, sealedKey, id))
      : undefined
    const key = scope && this.node.rows.read(scope, sealedKey, id)
    if (!key) return undefined
    const held = { id, key: { ...key, boxes: [], passedOn: [] } }
    this.#cachedGroupKeys.set(group, held)
    return held
  }

  #latestKeyId(community: Community, name: string) {
    return this.node.rows.read(officeScope(community.id), presentKey, name)?.keyId
  }

  #isSealedToGroups(groups: KeysOfGroups, keyId: string, community: Community) {
    const holders = new Set(groups.map((key) => key?.id))
    const boxes = this.node.groupedKeys.find(community.id, keyId, (holder) => holders.has(holder))?.key.boxes
    return boxes?.length === holders.size
  }

  /**
   * Whether somebody may replace a group's key: the group's own devices may, and everybody if its maker can't read the channel
   * any more.
   */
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

  /**
   * Where a member's keys are stored. Those who haven't followed the community here get theirs when they do: anybody can move a
   * community here in which others are listed, and could otherwise fill their accounts.
   */
  #scopeFor(community: Community, userId: string) {
    return this.node.people.isActiveIn(community, userId) ? userId : waitingScope(community.id, userId)
  }

  /** Stores a key in the accounts of the devices that it is sealed to; that of a large channel once for everybody. */
  #store(
    community: Community,
    offered: NewKey,
    { accountId, deviceId, from }: SignedIn,
    replaced: string | undefined,
    devices: readonly ReadingDevice[] | undefined,
  ) {
    const { rows, rates } = this.node
    for (const maker of [accountId, from])
      rates.demand(`${maker} makes keys`, madeADay, dayMs, 'too many requests; slow down')
    if (replaced !== undefined) {
      rates.demand(`${accountId} replaces keys`, replacedAnHour, hourMs, 'too many requests; slow down')
    }
    const { id, readers, signature, sealedWith, boxes, publicKey } = offered
    const office = officeScope(community.id)
    const byPerson = new Map<string, KeyBox[]>()
    for (const [i, { userId }] of devices?.entries() ?? []) {
      const box = boxes[i]
      if (box) byPerson.set(userId, [...(byPerson.get(userId) ?? []), box])
    }
    // never overwrite a key that somebody has already
    const isNew =
      !rows.find(office, groupedKey, id) &&
      [...byPerson.keys()].every((userId) => !rows.find(this.#scopeFor(community, userId), sealedKey, id))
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
    for (const [userId, own] of byPerson)
      rows.put(this.#scopeFor(community, userId), sealedKey, id, { ...key, boxes: own })
    if (!devices) rows.put(office, groupedKey, id, key)
    rows.put(office, presentKey, readers, { keyId: id })
    // channel keys that are sealed to the group's former key can't be opened by all readers any more
    if (isGroupKey(offered)) this.#currentKeys = new WeakMap()
  }

  /**
   * Whether all of these devices have a key. Somebody who left and joined again after the community had moved here never got
   * the older keys. Members who haven't followed the community here yet don't count, since they bring their keys along.
   */
  #haveKey(keyId: string, community: Community, devices: readonly ReadingDevice[]) {
    const { rows, people } = this.node
    return devices.every(({ userId }) => rows.find(userId, sealedKey, keyId) || !people.isActiveIn(community, userId))
  }
}
