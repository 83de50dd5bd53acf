/**
 * Seals and opens what people write in encrypted channels. It is sealed with a key for exactly the devices that may read there
 * now, and signed by the device that wrote it. What belongs to an older message, such as an edit or a reaction, is first sealed
 * with that message's key, so that neither people who joined later nor those who have left since can open it.
 */

import { CoreError } from '../../src/core_bridge/native_core'
import { bytes, encode, list, text } from '../../src/core_bridge/wire'
import type { NewKey } from '../protocol/node_operations'
import { belongs, type Community, type ReadingDevice } from './community'
import { field, growing } from './growing'
import { idFromBytes } from './ids'
import { groupsOf, groupText, isGroupKey, isLarge, readersText } from './key_groups'
import {
  type Bytes,
  digest,
  isSigned,
  joined,
  randomBytes,
  SealKeyPair,
  type Signer,
  sameBytes,
  seal,
  unseal,
} from './keys'
import { channelScope, type RowSet } from './kind'
import type { Device as ListedDevice } from './profile'
import {
  channel,
  followPurpose,
  followText,
  type KeyBox,
  keyOfRow,
  type Origin,
  profile,
  rowOfKey,
  SealedKey,
  sealedKey,
} from './rows'

const Statement = growing({ context: field(1, text), keys: field(2, list(text)), box: field(3, bytes) })

/** Signed with each new key. The public half of a group's key is included, so that nobody can replace it by another one. */
const KeyStatement = growing({
  communityId: field(1, text),
  readers: field(2, text),
  keyId: field(3, text),
  publicKey: field(4, bytes),
})

const writtenPurpose = 'velwyn message'
const keyPurpose = 'velwyn channel key'

interface Sealed {
  /** The ids of the keys with which `box` is sealed, the inner one first; empty in an open channel. */
  readonly keys: readonly string[]
  readonly box: Uint8Array
  readonly signature: Uint8Array
}

interface SealedWithKey extends Sealed {
  readonly newKey: NewKey | undefined
}

export interface RowIdentity {
  readonly community: Community
  readonly channelId: string
  /** The number of the kind of row. */
  readonly kind: number
  readonly id: string
  /** The thread of a reply, the message of a reaction; else empty. */
  readonly belongsTo: string
  /** Higher with each change, so that a node can't bring back an earlier version. */
  readonly edition: number
}

/** Signatures need no more of a community than its id. */
interface SignedIdentity extends Omit<RowIdentity, 'community'> {
  readonly community: Pick<Community, 'id'>
}

export interface Device {
  readonly accountId: string
  readonly deviceId: string
  readonly signer: Signer
  readonly receiver: SealKeyPair
}

/** A key of a large channel, or of a group of devices there, with the boxes that this device can open. */
export interface NamedKey {
  readonly id: string
  readonly key: SealedKey
}

/** The keys of large channels and of their groups, which the node stores for everybody. */
export interface KeyOffice {
  find(communityId: string, channelId: string): Promise<{ channel?: NamedKey; groups: readonly NamedKey[] }>
  offer(communityId: string, channelId: string, key: NewKey): Promise<void>
}

/** Stands for content that this device should be able to open but can't, because its box of the key is invalid. */
export const locked = Symbol('locked')

const utf8 = new TextEncoder()
const noBytes = new Uint8Array()

/** A key's id is a digest of the key, so that nobody can replace a signed key by another one. */
const keyIdOf = async (secret: Bytes) => idFromBytes(await digest(joined(utf8.encode(`${keyPurpose}\n`), secret)))

const namesOfSets = new WeakMap<readonly ReadingDevice[], Promise<string>>()

/** The name of a set of devices, or of a group of them. */
const nameOf = (devices: readonly ReadingDevice[], write: typeof readersText) => {
  const name = namesOfSets.get(devices) ?? digest(utf8.encode(write(devices))).then(idFromBytes)
  namesOfSets.set(devices, name)
  return name
}

const deviceOf = (community: Community, userId: string, deviceId: string) =>
  community.get(profile, userId)?.profile.devices.find(({ id }) => id === deviceId)

/** Binds content to its channel, row and author: with any other of these it can't be opened, and its signature isn't valid. */
const contextOf = ({ community, channelId, kind, id, belongsTo, edition }: SignedIdentity, authorId: string) =>
  JSON.stringify([channelScope(community.id, channelId), kind, id, belongsTo, authorId, edition])

/** Includes the community, because one of its keys may have the same id as a key elsewhere. */
const nameIn = (communityId: string, keyId: string) => `${communityId}/${keyId}`

export class Sealing {
  readonly #secrets = new Map<string, Promise<Bytes | undefined>>()
  /** Keys of large channels, which the node sends with the messages that need them. */
  readonly #largeChannelKeys = new Map<string, NamedKey>()
  /** Keys whose signature was valid, with the id for which it was checked. */
  readonly #genuine = new WeakMap<SealedKey, string>()

  constructor(
    private readonly device: Device,
    /** Contains the sealed keys. */
    private readonly accountRows: RowSet,
    private readonly office: KeyOffice,
  ) {}

  /**
   * Remembers keys and returns them. For a key that is known already it returns the known object, so that its signature needn't
   * be checked again: a large channel has a hundred keys, and most of them stay the same.
   */
  addKeys(keys: readonly NamedKey[]): readonly NamedKey[] {
    return keys.map((received) => {
      const name = nameIn(received.key.communityId, received.id)
      const held = this.#largeChannelKeys.get(name)
      if (held && sameBytes(encode(SealedKey, held.key), encode(SealedKey, received.key))) return held
      this.#largeChannelKeys.set(name, received)
      return received
    })
  }

  /**
   * Seals content for the present readers of its channel and signs it; in an open channel it is only signed. The keys in
   * `refused` weren't accepted by the node, and are replaced.
   */
  async seal(
    identity: RowIdentity,
    content: Uint8Array,
    messageKeyId: string | undefined,
    refused: ReadonlySet<string> = new Set(),
  ): Promise<SealedWithKey> {
    const { community, channelId } = identity
    const channelRow = community.get(channel, channelId)
    // The channel was deleted a moment ago. Without this check it would count as an open one, and the content wouldn't be
    // sealed.
    if (!channelRow) throw new CoreError('That channel no longer exists.')
    const { accountId, signer } = this.device
    const context = contextOf(identity, accountId)
    const sign = (sealed: Pick<Sealed, 'keys' | 'box'>) =>
      signer.sign(writtenPurpose, encode(Statement, { context, ...sealed }))
    if (!channelRow.encrypted) {
      const open = { keys: [], box: content }
      return { ...open, signature: await sign(open), newKey: undefined }
    }
    const present = await this.#presentKey(community, channelId, refused)
    const messageSecret = messageKeyId === undefined ? undefined : await this.#secret(community, messageKeyId)
    // without it, people who couldn't read the message could read what belongs to it: a node may have taken the key away
    if (messageKeyId !== undefined && !messageSecret) throw new CoreError("can't open the sealed box")
    const isSealedTwice = messageKeyId !== undefined && messageSecret !== undefined && messageKeyId !== present.id
    const inner = isSealedTwice ? await seal(messageSecret, content, context) : content
    const box = await seal(present.secret, inner, context)
    const keys = isSealedTwice ? [messageKeyId, present.id] : [present.id]
    return { keys, box, signature: await sign({ keys, box }), newKey: present.newKey }
  }

  /** Opens what somebody wrote. Undefined if the signature isn't valid, or if this device was never meant to read it. */
  async open(
    identity: RowIdentity,
    authorId: string,
    deviceId: string,
    sealed: Sealed,
  ): Promise<Uint8Array | typeof locked | undefined> {
    const { community, channelId } = identity
    const channelRow = community.get(channel, channelId)
    const author = deviceOf(community, authorId, deviceId)
    const { keys, box, signature } = sealed
    if (!channelRow || channelRow.encrypted === (keys.length === 0) || !belongs(community, authorId)) return undefined
    const context = contextOf(identity, authorId)
    const signed = encode(Statement, { context, keys, box })
    if (!author || !(await isSigned(author.signKey, writtenPurpose, signed, signature))) return undefined
    let content = box
    for (const keyId of [...keys].reverse()) {
      const secret = await this.#secret(community, keyId)
      if (!secret) return this.#isForMe(community, keyId) ? locked : undefined
      try {
        content = await unseal(secret, content, context)
      } catch {
        return undefined
      }
    }
    return content
  }

  /**
   * Opens an announcement that was copied from another community. Two signatures have to be valid: the author's from there, and
   * that of the member who made this channel follow the other.
   */
  async openCopy(
    identity: RowIdentity,
    { communityId, channelId, messageId, followedBy, device, signature }: Origin,
    authorId: string,
    deviceId: string,
    { box, signature: written }: Sealed,
  ): Promise<Uint8Array | undefined> {
    const { community, kind, edition } = identity
    // conversations can't follow channels: otherwise a node could insert there what their people have written in public
    if (community.about?.kind !== 'community') return undefined
    const follower = deviceOf(community, followedBy, device)
    const author = deviceOf(community, authorId, deviceId)
    if (!follower || !author) return undefined
    const follow = followText(channelScope(communityId, channelId), channelScope(community.id, identity.channelId))
    const origin = { community: { id: communityId }, channelId, kind, id: messageId, belongsTo: '', edition }
    const statement = encode(Statement, { context: contextOf(origin, authorId), keys: [], box })
    const isTrue =
      (await isSigned(follower.signKey, followPurpose, follow, signature)) &&
      (await isSigned(author.signKey, writtenPurpose, statement, written))
    return isTrue ? box : undefined
  }

  /** Makes a new key for the readers of a channel if they use one that this device can't open. Else undefined. */
  async replaceBroken(community: Community, channelId: string, brokenKeyId: string): Promise<NewKey | undefined> {
    if (!community.get(channel, channelId)?.encrypted) return undefined
    const readers = community.readers(channelId)
    const groups = isLarge(readers) ? groupsOf(readers) : []
    const names = await Promise.all([nameOf(readers, readersText), ...groups.map((group) => nameOf(group, groupText))])
    if (!names.includes(this.#key(community, brokenKeyId)?.readers ?? '')) return undefined
    return (await this.#presentKey(community, channelId, new Set([brokenKeyId]))).newKey
  }

  /** Whether this device should be able to open a key but can't. */
  async isBroken(community: Community, keyId: string) {
    return this.#isForMe(community, keyId) && (await this.#secret(community, keyId)) === undefined
  }

  /** Seals the message keys that this device can open to another of the account's devices: all, or those that it lacks. */
  async passOn(
    { id: deviceId, sealKey }: Pick<ListedDevice, 'id' | 'sealKey'>,
    communityOf: (id: string) => Community | undefined,
    which: 'all' | 'missing',
  ) {
    const oneTimeKey = await SealKeyPair.from(randomBytes(32))
    const keys: { readonly id: string; readonly communityId: string; readonly box: Uint8Array }[] = []
    for (const { id, key } of [...this.#accountKeys, ...this.#largeChannelKeys.values()]) {
      const { communityId } = key
      const community = communityOf(communityId)
      const isHeld = which === 'missing' && community && this.#isFor(deviceId, community, id)
      const secret = community && !isHeld && !isGroupKey(key) ? await this.#secret(community, id) : undefined
      if (secret) keys.push({ id, communityId, box: await oneTimeKey.sealFor(sealKey, keyPurpose, secret, id) })
    }
    return { sealedWith: oneTimeKey.publicKey, keys }
  }

  get #accountKeys(): readonly NamedKey[] {
    return [...this.accountRows.all(sealedKey)].map(([id, key]) => ({ id: keyOfRow(id), key }))
  }

  #key({ id: communityId }: Community, keyId: string) {
    const find = (rowId: string) => this.accountRows.get(sealedKey, rowId)
    return find(rowOfKey(keyId, communityId, find)) ?? this.#largeChannelKeys.get(nameIn(communityId, keyId))?.key
  }

  #isForMe(community: Community, keyId: string) {
    return this.#isFor(this.device.deviceId, community, keyId)
  }

  /** Whether a key is sealed to one of the account's devices, or to its group. */
  #isFor(deviceId: string, community: Community, keyId: string) {
    const { boxes = [], passedOn = [] } = this.#key(community, keyId) ?? {}
    const isTheirs = ({ holder }: Pick<KeyBox, 'holder'>) => holder === deviceId
    return [...boxes, ...passedOn].some(
      (one) => isTheirs(one) || this.#key(community, one.holder)?.boxes.some(isTheirs),
    )
  }

  /** The key of those who may read a channel now. Makes a new one if there is none that this device can use. */
  async #presentKey(community: Community, channelId: string, unusable: ReadonlySet<string>) {
    const readers = community.readers(channelId)
    const name = await nameOf(readers, readersText)
    const large = isLarge(readers)
    let latest: NamedKey | undefined
    for (const { id, key } of large ? this.#largeChannelKeys.values() : this.#accountKeys) {
      const isTheirs = key.readers === name && key.communityId === community.id && this.#madeBy(readers, key)
      if (isTheirs && key.number >= (latest?.key.number ?? 0)) latest = { id, key }
    }
    const secret = latest && !unusable.has(latest.id) ? await this.#secret(community, latest.id) : undefined
    if (latest && secret) return { id: latest.id, secret, newKey: undefined }
    return large
      ? this.#presentKeyOfLarge(community, channelId, readers, name, unusable)
      : this.#makeKey(community.id, name, latest?.id, readers.map(deviceHolder))
  }

  /** Whether one of the readers has made the key. If not, somebody who may not read the channel knows it. */
  #madeBy(readers: readonly ReadingDevice[], { makerId, makerDevice }: SealedKey) {
    return readers.some(({ userId, device }) => userId === makerId && device.id === makerDevice)
  }

  /** Asks the node for the key of a large channel. If there is none, makes it, and a key for each group that lacks one. */
  async #presentKeyOfLarge(
    community: Community,
    channelId: string,
    readers: readonly ReadingDevice[],
    name: string,
    unusable: ReadonlySet<string>,
  ) {
    const found = await this.office.find(community.id, channelId)
    const groups = this.addKeys(found.groups)
    const [present] = this.addKeys(found.channel ? [found.channel] : [])
    if (present && !unusable.has(present.id) && present.key.readers === name && this.#madeBy(readers, present.key)) {
      const secret = await this.#secret(community, present.id)
      if (secret) return { id: present.id, secret, newKey: undefined }
    }
    // all together: signatures are checked on other threads, and a hundred round trips one after the other take long
    const checked = await Promise.all(
      groupsOf(readers).map(async (group) => {
        const groupName = await nameOf(group, groupText)
        const groupKey = groups.find(({ key }) => key.readers === groupName)
        const isSound = groupKey && !unusable.has(groupKey.id) && (await this.#isSound(community, readers, groupKey))
        return { group, groupName, groupKey, isSound }
      }),
    )
    const holders: Holder[] = []
    for (const { group, groupName, groupKey, isSound } of checked) {
      if (groupKey && isSound) {
        holders.push({ id: groupKey.id, sealKey: groupKey.key.publicKey })
        continue
      }
      // race: if another device has offered a key for the group first, the node refuses what is sealed to this one
      const { id, newKey } = await this.#makeKey(
        community.id,
        groupName,
        groupKey?.id,
        group.map(deviceHolder),
        'group',
      )
      await this.office.offer(community.id, channelId, newKey)
      holders.push({ id, sealKey: newKey.publicKey })
    }
    return this.#makeKey(community.id, name, present?.id, holders)
  }

  /**
   * Whether a group's key can be used: one of the channel's readers has made and signed it, and this device can open it if it
   * should.
   */
  async #isSound(community: Community, readers: readonly ReadingDevice[], { id, key }: NamedKey) {
    return (
      this.#madeBy(readers, key) &&
      (await this.#isSignedByMaker(community, id, key)) &&
      !(await this.isBroken(community, id))
    )
  }

  async #makeKey(
    communityId: string,
    readers: string,
    replacedId: string | undefined,
    holders: readonly Holder[],
    usedBy: 'channel' | 'group' = 'channel',
  ) {
    const secret = randomBytes(32)
    const id = await keyIdOf(secret)
    const oneTimeKey = await SealKeyPair.from(randomBytes(32))
    const publicKey = usedBy === 'group' ? (await SealKeyPair.from(secret)).publicKey : noBytes
    const boxes = await Promise.all(
      holders.map(async (holder) => ({
        holder: holder.id,
        box: await oneTimeKey.sealFor(holder.sealKey, keyPurpose, secret, id),
      })),
    )
    const statement = encode(KeyStatement, { communityId, readers, keyId: id, publicKey })
    const signature = await this.device.signer.sign(keyPurpose, statement)
    this.#secrets.set(nameIn(communityId, id), Promise.resolve(secret))
    const sealedWith = oneTimeKey.publicKey
    const newKey: NewKey = { id, readers, replaces: replacedId ?? '', signature, sealedWith, boxes, publicKey }
    return { id, secret, newKey }
  }

  #secret(community: Community, keyId: string): Promise<Bytes | undefined> {
    const name = nameIn(community.id, keyId)
    const cached = this.#secrets.get(name)
    if (cached) return cached
    const key = this.#key(community, keyId)
    if (!key) return Promise.resolve(undefined)
    const opening = this.#openKey(community, keyId, key).then((secret) => {
      // try again next time: the profile of the key's maker may not have arrived yet
      if (!secret) this.#secrets.delete(name)
      return secret
    })
    this.#secrets.set(name, opening)
    return opening
  }

  async #isSignedByMaker(community: Community, keyId: string, key: SealedKey) {
    const { communityId, readers, signature, publicKey } = key
    const maker = deviceOf(community, key.makerId, key.makerDevice)
    if (!maker || communityId !== community.id) return false
    if (this.#genuine.get(key) === keyId) return true
    const signed = encode(KeyStatement, { communityId, readers, keyId, publicKey })
    const isGenuine = await isSigned(maker.signKey, keyPurpose, signed, signature)
    if (isGenuine) this.#genuine.set(key, keyId)
    return isGenuine
  }

  async #openKey(community: Community, keyId: string, key: SealedKey) {
    if (!(await this.#isSignedByMaker(community, keyId, key))) return undefined
    const { deviceId, receiver } = this.device
    for (const { holder, box, sealedWith = key.sealedWith } of [
      ...key.boxes,
      ...key.passedOn,
    ] as readonly OpenedBox[]) {
      const isGroup = isGroupKey(key)
      const opener = holder === deviceId ? receiver : isGroup ? undefined : await this.#groupReceiver(community, holder)
      if (!opener) continue
      try {
        const secret = await opener.open(sealedWith, keyPurpose, box, keyId)
        const fits = (await keyIdOf(secret)) === keyId
        const { publicKey } = key
        if (fits && (!isGroup || sameBytes((await SealKeyPair.from(secret)).publicKey, publicKey))) return secret
      } catch {
        // the key's maker has sealed something else to this device, which then replaces the key (`replaceBroken`)
      }
    }
    return undefined
  }

  /** The group's key pair, which opens what is sealed to the group; undefined if this device isn't in it. */
  async #groupReceiver(community: Community, keyId: string) {
    const key = this.#key(community, keyId)
    const secret = key && isGroupKey(key) ? await this.#secret(community, keyId) : undefined
    return secret && SealKeyPair.from(secret)
  }
}

interface OpenedBox extends KeyBox {
  readonly sealedWith?: Uint8Array
}

/** Whom a key is sealed to: a device, or a group. */
interface Holder {
  readonly id: string
  readonly sealKey: Uint8Array
}

const deviceHolder = ({ device }: ReadingDevice): Holder => device
