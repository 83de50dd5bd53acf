/**
 * What people write in encrypted channels: sealed under the key of the devices that may read there now, and signed by the
 * device that wrote it. What belongs to an older message is sealed with that message's key first: whoever came later can't
 * open it, and neither can those who have left since.
 */

import { CoreError } from '../../src/core_bridge/native_core'
import { bytes, encode, fields, list, text } from '../../src/core_bridge/wire'
import type { NewKey } from '../protocol/node_operations'
import { type Community, type ReadingDevice, readersText } from './community'
import { idFromBytes } from './ids'
import { type Bytes, derive, digest, isSigned, joined, Receiver, randomBytes, type Signer, seal, unseal } from './keys'
import { channelScope, type RowSet } from './kind'
import { channel, profile, type SealedKey, sealedKey } from './rows'

const Statement = fields({ context: text, keys: list(text), box: bytes })

const KeyStatement = fields({ communityId: text, readers: text, keyId: text })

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

export interface Place {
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

export interface Device {
  readonly accountId: string
  readonly deviceId: string
  readonly signer: Signer
  readonly receiver: Receiver
}

const utf8 = new TextEncoder()
const noBytes = new Uint8Array()

/** What a key is sealed to one device with, in a box that fits no other pair of keys. */
const boxKey = (shared: Bytes, sealedWith: Uint8Array, sealKey: Uint8Array) =>
  derive(joined(shared, sealedWith, sealKey), keyPurpose)

/** A key's id is its digest: nobody can pass another key off as the one that was signed. */
const keyIdOf = async (secret: Bytes) => idFromBytes(await digest(joined(utf8.encode(`${keyPurpose}\n`), secret)))

const readersIds = new WeakMap<readonly ReadingDevice[], Promise<string>>()

const readersId = (readers: readonly ReadingDevice[]) => {
  const known = readersIds.get(readers) ?? digest(utf8.encode(readersText(readers))).then(idFromBytes)
  readersIds.set(readers, known)
  return known
}

const deviceOf = (community: Community, userId: string, deviceId: string) =>
  community.get(profile, userId)?.profile.devices.find(({ id }) => id === deviceId)

/** Where something is said, as what and by whom: nowhere else does it open, and nowhere else is it signed. */
const contextOf = ({ community, channelId, kind, id, belongsTo, edition }: Place, authorId: string) =>
  JSON.stringify([channelScope(community.id, channelId), kind, id, belongsTo, authorId, edition])

export class Sealing {
  readonly #secrets = new Map<string, Promise<Bytes | undefined>>()

  constructor(
    private readonly device: Device,
    /** The account's rows, sealed keys among them. */
    private readonly own: RowSet,
  ) {}

  /**
   * Seals and signs a content for the present readers of its channel; in an open one it stays readable. Keys that the node
   * refused for them are replaced.
   */
  async seal(
    place: Place,
    content: Uint8Array,
    messageKey: string | undefined,
    refused: ReadonlySet<string> = new Set(),
  ): Promise<SealedWithKey> {
    const { community, channelId } = place
    const known = community.get(channel, channelId)
    // a channel that closes at this moment isn't an open one
    if (!known) throw new CoreError('That channel no longer exists.')
    const { accountId, signer } = this.device
    const context = contextOf(place, accountId)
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

  /** What somebody wrote; nothing where this device lacks a key or the signature isn't theirs. */
  async open(place: Place, authorId: string, deviceId: string, sealed: Sealed): Promise<Uint8Array | undefined> {
    const { community, channelId } = place
    const known = community.get(channel, channelId)
    const author = deviceOf(community, authorId, deviceId)
    const { keys, box, signature } = sealed
    if (!known || known.encrypted === (keys.length === 0)) return undefined
    const context = contextOf(place, authorId)
    const signed = encode(Statement, { context, keys, box })
    if (!author || !(await isSigned(author.signKey, writtenPurpose, signed, signature))) return undefined
    let content = box
    for (const keyId of [...keys].reverse()) {
      const secret = await this.#secret(community, keyId)
      if (!secret) return undefined
      try {
        content = await unseal(secret, content, context)
      } catch {
        return undefined
      }
    }
    return content
  }

  /** The key of those who may read a channel now, made anew where there is none that this device can use. */
  async #present(community: Community, channelId: string, refused: ReadonlySet<string>) {
    const readers = community.readers(channelId)
    const id = await readersId(readers)
    // somebody else's key would be known to somebody else
    const madeByReader = ({ makerId, makerDevice }: SealedKey) =>
      readers.some(({ userId, device }) => userId === makerId && device.id === makerDevice)
    let known: readonly [string, SealedKey] | undefined
    for (const entry of this.own.all(sealedKey)) {
      const [, key] = entry
      const isTheirs = key.readers === id && key.communityId === community.id && madeByReader(key)
      if (isTheirs && key.number >= (known?.[1].number ?? 0)) known = entry
    }
    const secret = known && (await this.#secret(community, known[0]))
    if (known && secret && !refused.has(known[0])) return { id: known[0], secret, newKey: undefined }
    return this.#make(community.id, id, readers, known?.[0] ?? '')
  }

  async #make(communityId: string, readers: string, devices: readonly ReadingDevice[], replaces: string) {
    const secret = randomBytes(32)
    const id = await keyIdOf(secret)
    const once = await Receiver.from(randomBytes(32))
    const boxFor = async ({ sealKey }: ReadingDevice['device']) => {
      const shared = await once.agree(sealKey).catch(() => undefined)
      // whoever lists something that is no key reads nothing, and keeps nobody from writing
      return shared ? seal(await boxKey(shared, once.publicKey, sealKey), secret, id) : noBytes
    }
    const boxes = await Promise.all(
      devices.map(async ({ device }) => ({ deviceId: device.id, box: await boxFor(device) })),
    )
    const signature = await this.device.signer.sign(
      keyPurpose,
      encode(KeyStatement, { communityId, readers, keyId: id }),
    )
    this.#secrets.set(id, Promise.resolve(secret))
    return { id, secret, newKey: { id, readers, replaces, signature, sealedWith: once.publicKey, boxes } }
  }

  #secret(community: Community, keyId: string) {
    const known = this.#secrets.get(keyId)
    if (known) return known
    const key = this.own.get(sealedKey, keyId)
    if (!key) return Promise.resolve(undefined)
    const opening = this.#openKey(community, keyId, key).then((secret) => {
      // its maker's profile may still be on its way
      if (!secret) this.#secrets.delete(keyId)
      return secret
    })
    this.#secrets.set(keyId, opening)
    return opening
  }

  async #openKey(community: Community, keyId: string, key: SealedKey) {
    const { communityId, readers, signature, sealedWith, boxes } = key
    const maker = deviceOf(community, key.makerId, key.makerDevice)
    const own = boxes.find(({ deviceId }) => deviceId === this.device.deviceId)
    if (!maker || !own || communityId !== community.id) return undefined
    const signed = encode(KeyStatement, { communityId, readers, keyId })
    if (!(await isSigned(maker.signKey, keyPurpose, signed, signature))) return undefined
    try {
      const { receiver } = this.device
      const opening = await boxKey(await receiver.agree(sealedWith), sealedWith, receiver.publicKey)
      const secret = await unseal(opening, own.box, keyId)
      return (await keyIdOf(secret)) === keyId ? secret : undefined
    } catch {
      return undefined // its maker sealed something else: whoever writes next replaces it
    }
  }
}
