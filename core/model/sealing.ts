/**
 * What people write in encrypted channels: sealed under the key of the devices that may read there now, and signed by the
 * device that wrote it. What belongs to an older message is sealed with that message's key first: whoever came later can't
 * open it, and neither can those who have left since.
 */

import { CoreError } from '../../src/core_bridge/native_core'
import { bytes, encode, list, text } from '../../src/core_bridge/wire'
import type { NewKey } from '../protocol/node_operations'
import { belongs, type Community, type ReadingDevice } from './community'
import { field, growing } from './growing'
import { idFromBytes } from './ids'
import { groupsOf, groupText, isLarge, readersText } from './key_groups'
import {
  type Bytes,
  digest,
  isSigned,
  joined,
  Receiver,
  randomBytes,
  type Signer,
  sameBytes,
  seal,
  unseal,
} from './keys'
import { channelScope, type RowSet } from './kind'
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

/** A group's key is named with its public half: nobody seals to another one. */
const KeyStatement = growing({
  communityId: field(1, text),
  readers: field(2, text),
  keyId: field(3, text),
  publicKey: field(4, bytes),
})

const writtenPurpose = 'velwyn message'
const keyPurpose = 'velwyn channel key'

interface Sealed {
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
  /** The thread of a reply, the message of a reaction. */
  readonly belongsTo: string
  /** How often it was changed: no node brings back an earlier form. */
  readonly edition: number
}

/** For what is signed a community is no more than its name. */
interface SignedIdentity extends Omit<RowIdentity, 'community'> {
  readonly community: Pick<Community, 'id'>
}

export interface Device {
  readonly accountId: string
  readonly deviceId: string
  readonly signer: Signer
  readonly receiver: Receiver
}

/** A key of a large channel, or of a group of devices there, with the boxes that this device can open. */
export interface NamedKey {
  readonly id: string
  readonly key: SealedKey
}

/** The node, which keeps the keys of all. */
export interface KeyOffice {
  find(communityId: string, channelId: string): Promise<{ channel?: NamedKey; groups: readonly NamedKey[] }>
  offer(communityId: string, channelId: string, key: NewKey): Promise<void>
}

/** What this device should be able to open and can't: somebody sealed rubbish to it. */
export const locked = Symbol('locked')

const utf8 = new TextEncoder()
const noBytes = new Uint8Array()

/** A key's id is its digest: nobody can pass another key off as the one that was signed. */
const keyIdOf = async (secret: Bytes) => idFromBytes(await digest(joined(utf8.encode(`${keyPurpose}\n`), secret)))

const setNames = new WeakMap<readonly ReadingDevice[], Promise<string>>()

/** The name of a set of devices, or of a group of them. */
const nameOf = (devices: readonly ReadingDevice[], write: typeof readersText) => {
  const known = setNames.get(devices) ?? digest(utf8.encode(write(devices))).then(idFromBytes)
  setNames.set(devices, known)
  return known
}

const deviceOf = (community: Community, userId: string, deviceId: string) =>
  community.get(profile, userId)?.profile.devices.find(({ id }) => id === deviceId)

/** Where something is said, as what and by whom: nowhere else does it open, and nowhere else is it signed. */
const contextOf = ({ community, channelId, kind, id, belongsTo, edition }: SignedIdentity, authorId: string) =>
  JSON.stringify([channelScope(community.id, channelId), kind, id, belongsTo, authorId, edition])

/** In another community somebody may have given their key the same name. */
const nameIn = (communityId: string, keyId: string) => `${communityId}/${keyId}`

export class Sealing {
  readonly #secrets = new Map<string, Promise<Bytes | undefined>>()
  /** Keys of large channels, as the node told them with what was written under them. */
  readonly #told = new Map<string, NamedKey>()
  /** The ids under which keys were found to be signed by their makers. */
  readonly #genuine = new WeakMap<SealedKey, string>()

  constructor(
    private readonly device: Device,
    /** The account's rows, sealed keys among them. */
    private readonly own: RowSet,
    private readonly office: KeyOffice,
  ) {}

  /** Answers them as they are held. One that comes again is the same object: a large channel has a hundred, and most stay. */
  addKeys(keys: readonly NamedKey[]): readonly NamedKey[] {
    return keys.map((told) => {
      const name = nameIn(told.key.communityId, told.id)
      const held = this.#told.get(name)
      if (held && sameBytes(encode(SealedKey, held.key), encode(SealedKey, told.key))) return held
      this.#told.set(name, told)
      return told
    })
  }

  /**
   * Seals and signs a content for the present readers of its channel; in an open one it stays readable. Keys that the node
   * refused for them are replaced.
   */
  async seal(
    identity: RowIdentity,
    content: Uint8Array,
    messageKey: string | undefined,
    refused: ReadonlySet<string> = new Set(),
  ): Promise<SealedWithKey> {
    const { community, channelId } = identity
    const known = community.get(channel, channelId)
    // a channel that closes at this moment isn't an open one
    if (!known) throw new CoreError('That channel no longer exists.')
    const { accountId, signer } = this.device
    const context = contextOf(identity, accountId)
    const sign = (sealed: Pick<Sealed, 'keys' | 'box'>) =>
      signer.sign(writtenPurpose, encode(Statement, { context, ...sealed }))
    if (!known.encrypted) {
      const open = { keys: [], box: content }
      return { ...open, signature: await sign(open), newKey: undefined }
    }
    const present = await this.#present(community, channelId, refused)
    const first = messageKey === undefined ? undefined : await this.#secret(community, messageKey)
    const twice = messageKey !== undefined && first !== undefined && messageKey !== present.id
    const inner = twice ? await seal(first, content, context) : content
    const box = await seal(present.secret, inner, context)
    const keys = twice ? [messageKey, present.id] : [present.id]
    return { keys, box, signature: await sign({ keys, box }), newKey: present.newKey }
  }

  /** What somebody wrote; nothing where the signature isn't theirs, or this device never was to read it. */
  async open(
    identity: RowIdentity,
    authorId: string,
    deviceId: string,
    sealed: Sealed,
  ): Promise<Uint8Array | typeof locked | undefined> {
    const { community, channelId } = identity
    const known = community.get(channel, channelId)
    const author = deviceOf(community, authorId, deviceId)
    const { keys, box, signature } = sealed
    if (!known || known.encrypted === (keys.length === 0) || !belongs(community, authorId)) return undefined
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

  /** An announcement as it was signed at its origin. Somebody here has signed that it comes into this channel. */
  async openCopy(
    identity: RowIdentity,
    { communityId, channelId, messageId, followedBy, device, signature }: Origin,
    authorId: string,
    deviceId: string,
    { box, signature: written }: Sealed,
  ): Promise<Uint8Array | undefined> {
    const { community, kind, edition } = identity
    // conversations follow nothing: a node could put there whatever their people say in public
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

  /** A new key for the readers of a channel, in place of one in which this device has rubbish; nothing where all is well. */
  async replaceSpoilt(community: Community, channelId: string, spoilt: string): Promise<NewKey | undefined> {
    if (!community.get(channel, channelId)?.encrypted) return undefined
    const readers = community.readers(channelId)
    const concerned = [nameOf(readers, readersText), ...groupsOf(readers).map((group) => nameOf(group, groupText))]
    const names = await Promise.all(isLarge(readers) ? concerned : concerned.slice(0, 1))
    if (!names.includes(this.#key(community, spoilt)?.readers ?? '')) return undefined
    return (await this.#present(community, channelId, new Set([spoilt]))).newKey
  }

  /** Whether this device should be able to open a key and can't. */
  async isSpoilt(community: Community, keyId: string) {
    return this.#isForMe(community, keyId) && (await this.#secret(community, keyId)) === undefined
  }

  /** Every key of messages that this device can open, sealed to another of the account's devices. */
  async passOn(sealKey: Uint8Array, communityOf: (id: string) => Community | undefined) {
    const once = await Receiver.from(randomBytes(32))
    const keys: { readonly id: string; readonly communityId: string; readonly box: Uint8Array }[] = []
    for (const { id, key } of [...this.#own, ...this.#told.values()]) {
      const { communityId, publicKey } = key
      const community = communityOf(communityId)
      const secret = community && publicKey.length === 0 ? await this.#secret(community, id) : undefined
      if (secret) keys.push({ id, communityId, box: await once.sealFor(sealKey, keyPurpose, secret, id) })
    }
    return { sealedWith: once.publicKey, keys }
  }

  get #own(): readonly NamedKey[] {
    return [...this.own.all(sealedKey)].map(([id, key]) => ({ id: keyOfRow(id), key }))
  }

  #key({ id: communityId }: Community, keyId: string) {
    const find = (rowId: string) => this.own.get(sealedKey, rowId)
    return find(rowOfKey(keyId, communityId, find)) ?? this.#told.get(nameIn(communityId, keyId))?.key
  }

  #isForMe(community: Community, keyId: string) {
    const { boxes = [], passedOn = [] } = this.#key(community, keyId) ?? {}
    const isMine = ({ holder }: Pick<KeyBox, 'holder'>) => holder === this.device.deviceId
    return [...boxes, ...passedOn].some((one) => isMine(one) || this.#key(community, one.holder)?.boxes.some(isMine))
  }

  /** The key of those who may read a channel now, made anew where there is none that this device can use. */
  async #present(community: Community, channelId: string, refused: ReadonlySet<string>) {
    const readers = community.readers(channelId)
    const name = await nameOf(readers, readersText)
    const large = isLarge(readers)
    let known: NamedKey | undefined
    for (const { id, key } of large ? this.#told.values() : this.#own) {
      const isTheirs = key.readers === name && key.communityId === community.id && this.#madeBy(readers, key)
      if (isTheirs && key.number >= (known?.key.number ?? 0)) known = { id, key }
    }
    const secret = known && !refused.has(known.id) ? await this.#secret(community, known.id) : undefined
    if (known && secret) return { id: known.id, secret, newKey: undefined }
    return large
      ? this.#presentOfGroups(community, channelId, readers, name, refused)
      : this.#make(community.id, name, known?.id ?? '', readers.map(deviceHolder))
  }

  /** Somebody else's key would be known to somebody else. */
  #madeBy(readers: readonly ReadingDevice[], { makerId, makerDevice }: SealedKey) {
    return readers.some(({ userId, device }) => userId === makerId && device.id === makerDevice)
  }

  /** The node knows whether there is a key; whoever makes one first makes those of groups that have none. */
  async #presentOfGroups(
    community: Community,
    channelId: string,
    readers: readonly ReadingDevice[],
    name: string,
    refused: ReadonlySet<string>,
  ) {
    const found = await this.office.find(community.id, channelId)
    const groups = this.addKeys(found.groups)
    const [present] = this.addKeys(found.channel ? [found.channel] : [])
    if (present && !refused.has(present.id) && present.key.readers === name && this.#madeBy(readers, present.key)) {
      const secret = await this.#secret(community, present.id)
      if (secret) return { id: present.id, secret, newKey: undefined }
    }
    // all at once: one by one a hundred would take a hundred ways to where signatures are checked
    const looked = await Promise.all(
      groupsOf(readers).map(async (group) => {
        const groupName = await nameOf(group, groupText)
        const known = groups.find(({ key }) => key.readers === groupName)
        const isSound = known && !refused.has(known.id) && (await this.#isSound(community, readers, known))
        return { group, groupName, known, isSound }
      }),
    )
    const holders: Holder[] = []
    for (const { group, groupName, known, isSound } of looked) {
      if (known && isSound) {
        holders.push({ id: known.id, sealKey: known.key.publicKey })
        continue
      }
      // where somebody else was faster, the node refuses what is sealed to this one
      const { id, newKey } = await this.#make(community.id, groupName, known?.id ?? '', group.map(deviceHolder), true)
      await this.office.offer(community.id, channelId, newKey)
      holders.push({ id, sealKey: newKey.publicKey })
    }
    return this.#make(community.id, name, present?.id ?? '', holders)
  }

  /** A group's key by somebody who reads the channel, which this device can open if it is for it. */
  async #isSound(community: Community, readers: readonly ReadingDevice[], { id, key }: NamedKey) {
    return (
      this.#madeBy(readers, key) &&
      (await this.#isSignedByMaker(community, id, key)) &&
      !(await this.isSpoilt(community, id))
    )
  }

  async #make(communityId: string, readers: string, replaces: string, holders: readonly Holder[], isGroup = false) {
    const secret = randomBytes(32)
    const id = await keyIdOf(secret)
    const once = await Receiver.from(randomBytes(32))
    const publicKey = isGroup ? (await Receiver.from(secret)).publicKey : noBytes
    const boxes = await Promise.all(
      holders.map(async (holder) => ({
        holder: holder.id,
        box: await once.sealFor(holder.sealKey, keyPurpose, secret, id),
      })),
    )
    const statement = encode(KeyStatement, { communityId, readers, keyId: id, publicKey })
    const signature = await this.device.signer.sign(keyPurpose, statement)
    this.#secrets.set(nameIn(communityId, id), Promise.resolve(secret))
    const newKey: NewKey = { id, readers, replaces, signature, sealedWith: once.publicKey, boxes, publicKey }
    return { id, secret, newKey }
  }

  #secret(community: Community, keyId: string): Promise<Bytes | undefined> {
    const name = nameIn(community.id, keyId)
    const known = this.#secrets.get(name)
    if (known) return known
    const key = this.#key(community, keyId)
    if (!key) return Promise.resolve(undefined)
    const opening = this.#openKey(community, keyId, key).then((secret) => {
      // its maker's profile may still be on its way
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
      const isGroup = key.publicKey.length > 0
      const opener = holder === deviceId ? receiver : isGroup ? undefined : await this.#ofGroup(community, holder)
      if (!opener) continue
      try {
        const secret = await opener.open(sealedWith, keyPurpose, box, keyId)
        const fits = (await keyIdOf(secret)) === keyId
        const { publicKey } = key
        if (fits && (publicKey.length === 0 || sameBytes((await Receiver.from(secret)).publicKey, publicKey)))
          return secret
      } catch {
        // its maker sealed something else: whoever can't open it replaces it
      }
    }
    return undefined
  }

  /** A group's key opens what is sealed to the group. It is itself sealed to devices alone. */
  async #ofGroup(community: Community, keyId: string) {
    const key = this.#key(community, keyId)
    const secret = key?.publicKey.length ? await this.#secret(community, keyId) : undefined
    return secret && Receiver.from(secret)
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
