/** The page's signed-in links to home nodes: one each, made when it is needed and again after it broke. */
import { ConnectionLost, errorReply, Link, type RemoteOperation } from '../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import { decodeReply, type Operation } from '../../src/core_bridge/operations'
import { encode } from '../../src/core_bridge/wire'
import { Owner } from '../../src/platform/owner'
import { deletionOf, deletionPurpose } from '../model/deletion'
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

/** Of the account itself nodes speak when they are asked directly, and have to prove it. */
const isClaim = (error: unknown) => isRefusal(error, deviceRemoved) || isRefusal(error, accountDeleted)
const unproved = () => new ConnectionLost('the connection is gone')

/** An operation of a feature, whether the application or the page itself asks for it. */
export type Asked<A, R> = Pick<Operation<A, R>, 'number' | 'args' | 'result'>

export const nodeIsOlder = "This community's server needs an update first."

export const questionOf = <A, R>(operation: Asked<A, R>, args: A) => encode(betweenVersions(operation).args, args)

export const readAnswer = <A, R>(operation: Asked<A, R>, reply: Uint8Array): R => {
  try {
    return decodeReply({ result: betweenVersions(operation).result, fails: true }, reply)
  } catch (error) {
    if (isClaim(error)) throw unproved()
    // what can't be read at all comes from a version that means something else by it
    throw error instanceof RangeError ? new CoreError(nodeIsOlder) : error
  }
}

const unknownReply = errorReply(new CoreError('unsupported request'))
const isUnknown = (reply: Uint8Array) => sameBytes(reply, unknownReply)

/** Who signs in. */
interface Identity {
  readonly deviceId: string
  readonly signer: Signer
  readonly profile: SignedProfile
  /** The node holds a newer profile than this device; what is said next waits until it is taken. */
  onNewerProfile(profile: SignedProfile): unknown
  /** Whether the account has removed this device, by what it signed itself: a node could say so of any. */
  isRemovedBy(profile: SignedProfile): Promise<boolean>
  /** Whether somebody else answers in the place of this machine's home node. */
  isImpostor?(address: string): Promise<boolean>
}

/** A node's address in its normal form. */
export const nodeAddress = (typed: string) => {
  const text = typed.trim().replace(/\/+$/, '')
  if (text === '') throw new CoreError('no address')
  const named = /^[a-z]+:\/\//i.test(text)
  const here = /^(localhost|127\.[\d.]+|\[::1\])(:|$)/.test(text)
  const whole = named ? text : `${here ? 'http' : 'https'}://${text}`
  if (!URL.canParse(whole)) throw new CoreError(`not a node address: ${typed.trim()}`)
  const { protocol, hostname, origin, pathname } = new URL(whole)
  const onThisMachine = /^(localhost|127\.[\d.]+|\[::1\])$/.test(hostname)
  const safe = protocol === 'https:' || (protocol === 'http:' && onThisMachine)
  if (!safe || pathname !== '/' || !(onThisMachine || hostname.includes('.'))) {
    throw new CoreError(`not a node address: ${typed.trim()}`)
  }
  return origin
}

/** Addresses come from other people too: a page connects to nothing but nodes. */
export const openLink = async (address: string) =>
  Link.open(new WebSocket(nodeAddress(address).replace(/^http/, 'ws')), address)

const timeoutMs = 15_000

/** Gives a connection up on which an answer doesn't come. */
const inTime = <T>(link: Link, answer: Promise<T>, patienceMs = timeoutMs) => {
  const silence = setTimeout(() => link.close(), patienceMs)
  return answer.finally(() => clearTimeout(silence))
}

const pageIsOlder = 'Update Velwyn first.'

export class Connections extends Owner {
  readonly #links = new Map<string, Promise<Link>>()

  constructor(private readonly identity: Identity) {
    super()
  }

  /** The link to a node, signed in; fails when the node can't be reached. */
  to(address: string): Promise<Link> {
    const known = this.#links.get(address)
    if (known) return known
    const forget = () => {
      if (this.#links.get(address) === opening) this.#links.delete(address)
    }
    const opening = this.#open(address, forget)
    this.#links.set(address, opening)
    opening.catch(forget)
    return opening
  }

  /** Asks a node something that it answers at once. A connection on which it doesn't is given up. */
  async call<A, R>(address: string, operation: RemoteOperation<A, R>, args: A, patienceMs?: number): Promise<R> {
    const link = await this.to(address)
    return inTime(link, this.askOn(link, operation, args), patienceMs)
  }

  /** Asks on a link. That the device was removed or the account deleted counts only with a proof, whenever a node says it. */
  askOn<A, R>(link: Link, operation: RemoteOperation<A, R>, args: A): Promise<R> {
    return link.call(operation, args).catch((error) => this.#refused(link, error))
  }

  /** Has a node serve an operation of a feature. A change is made once for its id, however often it is asked for. */
  async passOn(address: string, operation: number, args: Uint8Array, id = randomId()) {
    const passed = await this.call(address, passOn, { id, operation, args })
    // an operation that the node hasn't learnt yet
    if (isUnknown(passed.reply)) throw new CoreError(nodeIsOlder)
    return passed
  }

  async ask<A, R>(address: string, operation: Asked<A, R>, args: A, id?: string): Promise<R> {
    const { reply } = await this.passOn(address, operation.number, questionOf(operation, args), id)
    return readAnswer(operation, reply)
  }

  /** Signs in again, to tell the node of a newer profile or to hear of one. */
  async renew(address: string, profile = this.identity.profile) {
    await this.#signIn(address, await this.to(address), profile)
  }

  /** Tells every node that is there of the present profile; the others hear of it when they are back. */
  async renewAll() {
    await Promise.allSettled([...this.#links.keys()].map((address) => this.renew(address)))
  }

  async leave(address: string) {
    const link = this.#links.get(address)
    this.#links.delete(address)
    await link?.then((open) => open.close()).catch(() => {})
  }

  /** Everybody waits for this: a line that dies meanwhile is given up like any other. */
  #signIn(address: string, link: Link, profile: SignedProfile) {
    return inTime(link, this.#introduce(address, link, profile))
  }

  async #introduce(address: string, link: Link, profile: SignedProfile) {
    const { deviceId, signer } = this.identity
    const { challenge, version } = await this.askOn(link, hello, { version: protocolVersion })
    if (version !== protocolVersion) throw new CoreError(version < protocolVersion ? nodeIsOlder : pageIsOlder)
    const signature = await signer.sign(signInPurpose(address), challenge)
    const newer = await this.askOn(link, signIn, { profile, deviceId, signature })
    if (newer) await this.identity.onNewerProfile(newer)
  }

  async #refused(link: Link, error: unknown): Promise<never> {
    // whoever refuses to prove it has no proof
    if (isClaim(error) && !(await this.#isProved(link, error).catch(() => false))) throw unproved()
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
    return proof !== undefined && isSigned(accountKey, deletionPurpose, deletionOf(accountId), proof)
  }

  async #open(address: string, forget: () => void) {
    if (this.ended) throw new ConnectionLost('the connection is gone')
    const link = await openLink(address)
    if (await this.identity.isImpostor?.(address)) {
      link.close()
      throw new ConnectionLost('the connection is gone')
    }
    const close = this.own(() => link.close())
    link.onClose = () => {
      close()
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
