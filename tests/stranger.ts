/**
 * An account whose page can send anything, for tests of what nodes and other pages accept. Import this file after
 * `core_people`, which sets the globals that it needs.
 */
import { randomId } from '../core/model/ids'
import { randomBytes, SealKeyPair, Signer } from '../core/model/keys'
import { channelScope, parseScope } from '../core/model/kind'
import { accountIdOf, type Device, deviceIdOf, signProfile } from '../core/model/profile'
import { channel, message } from '../core/model/rows'
import type { KeyOffice, Device as PageDevice } from '../core/model/sealing'
import { Connections } from '../core/page/connections'
import { keyOffice } from '../core/page/key_office'
import { Moments } from '../core/page/moments'
import { NodeCopy } from '../core/page/node_copy'
import { firstSignalKind } from '../core/page/signals'
import { Store } from '../core/page/store'
import {
  type Copied,
  joinByCode,
  type NewKey,
  news,
  offerKey,
  passSignals,
  type Signal,
  type Writing,
  write,
} from '../core/protocol/node_operations'
import { areYouThere, hereIAm, SealedSignal, type SignalKind } from '../core/protocol/signals'
import { encode } from '../src/core_bridge/wire'

export const newDevice = async () => {
  const signer = await Signer.from(randomBytes(32))
  const receiver = await SealKeyPair.from(randomBytes(32))
  const listed: Device = {
    id: await deviceIdOf({ signKey: signer.publicKey, sealKey: receiver.publicKey }),
    name: '',
    signKey: signer.publicKey,
    sealKey: receiver.publicKey,
    addedAt: 0,
  }
  return { signer, receiver, listed }
}
type NewDevice = Awaited<ReturnType<typeof newDevice>>

/**
 * Prepares the connections of a device to nodes. It signs in there with edition `profileNumber` of the account's profile, which
 * lists `devices`.
 */
export const connectionsOf = async (
  owner: Signer,
  homeServer: string,
  profileNumber: number,
  devices: readonly Device[],
  { signer, listed }: Pick<NewDevice, 'signer' | 'listed'>,
  onNewerProfile: () => unknown = () => {},
) => {
  const about = { homeServer, createdAt: 0, picture: '', banner: '', about: '', color: undefined }
  const profile = await signProfile(owner, {
    accountKey: owner.publicKey,
    number: profileNumber,
    name: 'Eve',
    devices,
    ...about,
  })
  return new Connections({ deviceId: listed.id, signer, profile, onNewerProfile, isRemovedBy: async () => true })
}

interface Place {
  readonly communityId: string
  readonly channelId: string
}

/** What a row is. By default it is a new message. */
type RowChoice = Partial<Pick<Writing, 'id' | 'kind' | 'belongsTo' | 'edition'>>

/** Signs in and reads like a normal page, but can write anything. */
export class Stranger {
  /** The size of the largest answer that `resync` got, in bytes. */
  largestAnswer = 0

  /** Filled by `listen`. */
  readonly receivedSignals: Signal[] = []
  readonly #moments = new Moments()

  /** Tests can replace this, to alter each new channel key before it is sent. */
  alterKey = (key: NewKey) => key

  private constructor(
    readonly id: string,
    readonly links: Connections,
    readonly device: PageDevice,
    readonly copy: NodeCopy,
    /** The key that signs the account's profile. */
    readonly owner: Signer,
  ) {}

  /** Creates an account at this node. `changes` alters what its profile says about its device. */
  static async create(address: string, changes: Partial<Device> = {}) {
    const owner = await Signer.from(randomBytes(32))
    const device = await newDevice()
    const changed = { ...device.listed, ...changes }
    const listed = { ...changed, id: changes.id ?? (await deviceIdOf(changed)) }
    const links = await connectionsOf(owner, address, 1, [listed], { ...device, listed })
    const id = await accountIdOf(owner.publicKey)
    const ownDevice = { accountId: id, deviceId: listed.id, ...device }
    const noStore = new Store(async () => [] as never)
    const office = keyOffice(links, address)
    const offer: KeyOffice['offer'] = (communityId, channelId, key) =>
      office.offer(communityId, channelId, stranger.alterKey(key))
    const copy = new NodeCopy(address, ownDevice, noStore, { ...office, offer })
    const stranger = new Stranger(id, links, ownDevice, copy, owner)
    return stranger
  }

  get node() {
    return this.copy.address
  }

  async join(joinAddress: string) {
    await this.links.ask(this.node, joinByCode, { code: joinAddress.split('#')[1] ?? '' })
  }

  /** Fetches everything from the node again. */
  async resync() {
    this.copy.resync()
    // only the first question says what this page has: the node remembers it
    let start: Copied | undefined = this.copy.copied
    let isComplete = false
    while (!isComplete) {
      const answer = await this.links.call(this.node, news, { start })
      this.largestAnswer = Math.max(this.largestAnswer, encode(news.result, answer).length)
      await this.copy.apply(answer)
      isComplete = answer.complete
      start = undefined
    }
  }

  /** Encrypts and signs a row's content correctly. */
  async seal({ communityId, channelId }: Place, content: Uint8Array, choice: RowChoice = {}): Promise<Writing> {
    const { id = randomId(), belongsTo = '', kind = message.number, edition = 0 } = choice
    const community = this.copy.communities.get(communityId)
    if (!community) throw new Error('call `resync` first')
    const sealed = await this.copy.sealing.seal(
      { community, channelId, kind, id, belongsTo, edition },
      content,
      undefined,
    )
    return {
      communityId,
      channelId,
      kind,
      id,
      belongsTo,
      edition,
      edits: false,
      files: [],
      ...sealed,
      newKey: sealed.newKey && this.alterKey(sealed.newKey),
    }
  }

  /** Sends a signal like a normal page, with any bytes as its content. */
  async signal(
    { communityId, channelId }: Place,
    { number, sealed }: SignalKind<unknown>,
    content: Uint8Array,
    to = '',
  ) {
    const scope = channelScope(communityId, channelId)
    const row = this.copy.communities.get(communityId)?.get(channel, channelId)
    const send = (bytes: Uint8Array) =>
      this.links.call(this.node, passSignals, { signals: [{ number, scope, to, content: bytes }] })
    if (!sealed || !row?.encrypted) return send(content)
    // sealed like a row, with the page and the time in place of its id and edition
    const moment = this.#moments.next()
    const choice = { id: moment.page, edition: moment.at, kind: firstSignalKind + number }
    const { newKey, ...box } = await this.seal({ communityId, channelId }, content, choice)
    if (newKey) await this.links.ask(this.node, offerKey, { communityId, channelId, key: newKey })
    return send(encode(SealedSignal, { ...box, ...moment }))
  }

  /** Collects all signals until the node ends, and answers those that ask whether this page is there. */
  async listen() {
    for (;;) {
      const answer = await this.links.call(this.node, news, { start: undefined })
      this.receivedSignals.push(...answer.signals)
      await this.copy.apply(answer)
      for (const { number, scope, device, content } of answer.signals) {
        const { communityId, channelId = '' } = parseScope(scope)
        if (number === areYouThere.number) await this.signal({ communityId, channelId }, hereIAm, content, device)
      }
    }
  }

  /** Sends a row as it is, and then gets what the node has stored. */
  async write(writing: Writing) {
    await this.links.call(this.node, write, writing)
    await this.resync()
    return writing
  }
}
