/** The page's signed-in connections to nodes: one for each, opened when it is needed, and again after it was lost. */
import { ConnectionLost, errorReply, Link, type RemoteOperation } from '../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import { decodeReply, type Operation } from '../../src/core_bridge/operations'
import { encode } from '../../src/core_bridge/wire'
import { Owner } from '../../src/platform/owner'
import { deletionPurpose, deletionText } from '../model/deletion'
import { randomId } from '../model/ids'
import { isSigned, type Signer, sameBytes } from '../model/keys'
import { accountIdOf, readProfile, type SignedProfile } from '../model/profile'
import { accountDeleted, findDeletion } from '../protocol/deletion_operations'
import { betweenVersions } from '../protocol/node_operation'
import {
  deviceRemoved,
  findProfile,
  hello,
  passOn,
  protocolVersion,
  signIn,
  signInPurpose,
} from '../protocol/node_operations'

/** Whether a node says that the account or this device is gone. It has to prove that: see `#demandProof`. */
const saysGone = (error: unknown) => isRefusal(error, deviceRemoved) || isRefusal(error, accountDeleted)
const connectionLost = () => new ConnectionLost('the connection is gone')

/** An operation of a feature, called by the application or by the page itself. */
export type Asked<A, R> = Pick<Operation<A, R>, 'number' | 'args' | 'result'>

export const nodeTooOld = "This community's server needs an update first."

export const questionOf = <A, R>(operation: Asked<A, R>, args: A) => encode(betweenVersions(operation).args, args)

export const readAnswer = <A, R>(operation: Asked<A, R>, reply: Uint8Array): R => {
  try {
    return decodeReply({ result: betweenVersions(operation).result, canFail: true }, reply)
  } catch (error) {
    // nodes say this only when a page signs in: as the answer to an operation it is false
    if (saysGone(error)) throw connectionLost()
    // an unreadable answer comes from a version in which the operation was different
    throw error instanceof RangeError ? new CoreError(nodeTooOld) : error
  }
}

const unknownReply = errorReply(new CoreError('unsupported request'))
const isUnknown = (reply: Uint8Array) => sameBytes(reply, unknownReply)

/** The account and device that sign in. */
interface Identity {
  readonly deviceId: string
  readonly signer: Signer
  readonly profile: SignedProfile
  /** Called when the node has a newer profile than this device. Signing in ends only after that. */
  onNewerProfile(profile: SignedProfile): unknown
  /** Whether a profile, which the account has signed, lists this device as removed. The node's word isn't enough for that. */
  isRemovedBy(profile: SignedProfile): Promise<boolean>
  /** Whether another program answers at the address of this computer's own node. */
  isImpostor?(address: string): Promise<boolean>
}

/** Brings a node's address into its normal form. Fails if it can't be one. */
export const nodeAddress = (typed: string) => {
  const text = typed.trim().replace(/\/+$/, '')
  if (text === '') throw new CoreError('no address')
  const hasScheme = /^[a-z]+:\/\//i.test(text)
  const isLocal = /^(localhost|127\.[\d.]+|\[::1\])(:|$)/.test(text)
  const withScheme = hasScheme ? text : `${isLocal ? 'http' : 'https'}://${text}`
  if (!URL.canParse(withScheme)) throw new CoreError(`not a node address: ${typed.trim()}`)
  const { protocol, hostname, origin, pathname } = new URL(withScheme)
  const onThisMachine = /^(localhost|127\.[\d.]+|\[::1\])$/.test(hostname)
  const isSafe = protocol === 'https:' || (protocol === 'http:' && onThisMachine)
  if (!isSafe || pathname !== '/' || !(onThisMachine || hostname.includes('.'))) {
    throw new CoreError(`not a node address: ${typed.trim()}`)
  }
  return origin
}

/** Opens a connection without signing in. Addresses also come from other people, so `nodeAddress` checks them first. */
export const openLink = async (address: string) =>
  Link.open(new WebSocket(nodeAddress(address).replace(/^http/, 'ws')), address)

const timeoutMs = 15_000

/** Closes the connection if the answer takes too long. */
const closeIfLate = <T>(link: Link, answer: Promise<T>, afterMs = timeoutMs) => {
  const silence = setTimeout(() => link.close(), afterMs)
  return answer.finally(() => clearTimeout(silence))
}

const pageTooOld = 'Update Velwyn first.'

export class Connections extends Owner {
  readonly #links = new Map<string, Promise<Link>>()
  readonly #signingIn = new WeakMap<Link, Promise<void>>()

  constructor(private readonly identity: Identity) {
    super()
  }

  /** The signed-in connection to a node, which is opened if there is none. Fails if the node can't be reached. */
  to(address: string): Promise<Link> {
    const existing = this.#links.get(address)
    if (existing) return existing
    const forget = () => {
      if (this.#links.get(address) === opening) this.#links.delete(address)
    }
    const opening = this.#open(address, forget)
    this.#links.set(address, opening)
    opening.catch(forget)
    return opening
  }

  /** Asks a node something that it answers at once. If the answer takes too long, the connection is closed. */
  async call<A, R>(address: string, operation: RemoteOperation<A, R>, args: A, timeoutMs?: number): Promise<R> {
    const link = await this.to(address)
    return closeIfLate(link, this.askOn(link, operation, args), timeoutMs)
  }

  /** Asks on a given connection. If the node says that the device was removed or the account deleted, it has to prove that. */
  askOn<A, R>(link: Link, operation: RemoteOperation<A, R>, args: A): Promise<R> {
    return link.call(operation, args).catch((error) => this.#demandProof(link, error))
  }

  /** Has a node run an operation of a feature. However often a change is sent, the node makes it only once for each `id`. */
  async passOn(address: string, operation: number, args: Uint8Array, id = randomId()) {
    const passed = await this.call(address, passOn, { id, operation, args })
    // the node's version doesn't have this operation yet
    if (isUnknown(passed.reply)) throw new CoreError(nodeTooOld)
    return passed
  }

  async ask<A, R>(address: string, operation: Asked<A, R>, args: A, id?: string): Promise<R> {
    const { reply } = await this.passOn(address, operation.number, questionOf(operation, args), id)
    return readAnswer(operation, reply)
  }

  /** Signs in again, which gives the node this profile, or brings a newer one from there. */
  async syncProfile(address: string, profile = this.identity.profile) {
    const link = await this.to(address)
    // one after the other: the node remembers only the latest challenge of a connection
    const before = this.#signingIn.get(link) ?? Promise.resolve()
    const signedIn = before.then(() => this.#signIn(address, link, profile))
    this.#signingIn.set(
      link,
      signedIn.catch(() => {}),
    )
    await signedIn
  }

  /** Gives the newest profile to all connected nodes, except one that has it already. Others get it when they next connect. */
  async syncProfileWithAll(exceptAddress?: string) {
    const others = [...this.#links.keys()].filter((address) => address !== exceptAddress)
    await Promise.allSettled(others.map((address) => this.syncProfile(address)))
  }

  async disconnect(address: string) {
    const link = this.#links.get(address)
    this.#links.delete(address)
    await link?.then((open) => open.close()).catch(() => {})
  }

  /** With a timeout, since every call to the node waits until the page has signed in. */
  #signIn(address: string, link: Link, profile: SignedProfile) {
    return closeIfLate(link, this.#introduce(address, link, profile))
  }

  async #introduce(address: string, link: Link, profile: SignedProfile) {
    const { deviceId, signer } = this.identity
    const { challenge, version } = await this.askOn(link, hello, { version: protocolVersion })
    if (version !== protocolVersion) throw new CoreError(version < protocolVersion ? nodeTooOld : pageTooOld)
    const signature = await signer.sign(signInPurpose(address), challenge)
    const newer = await this.askOn(link, signIn, { profile, deviceId, signature })
    if (newer) await this.identity.onNewerProfile(newer)
  }

  async #demandProof(link: Link, error: unknown): Promise<never> {
    // a node that can't prove it counts as unreachable
    if (saysGone(error) && !(await this.#isProved(link, error).catch(() => false))) throw connectionLost()
    throw error
  }

  async #isProved(link: Link, claim: unknown) {
    const { accountKey } = readProfile(this.identity.profile)
    const accountId = await accountIdOf(accountKey)
    if (isRefusal(claim, deviceRemoved)) {
      const proof = await link.call(findProfile, { accountId })
      return proof !== undefined && this.identity.isRemovedBy(proof)
    }
    const proof = await link.call(findDeletion, { accountId })
    return proof !== undefined && isSigned(accountKey, deletionPurpose, deletionText(accountId), proof)
  }

  async #open(address: string, forget: () => void) {
    if (this.ended) throw connectionLost()
    const link = await openLink(address)
    if (await this.identity.isImpostor?.(address)) {
      link.close()
      throw connectionLost()
    }
    const disown = this.own(() => link.close())
    link.onClose = () => {
      disown()
      forget()
    }
    try {
      await this.#signIn(address, link, this.identity.profile)
    } catch (error) {
      link.close()
      throw error
    }
    return link
  }
}
