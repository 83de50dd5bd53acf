/**
 * The key that encrypts the device's store. The system's keychain has it, or a file beside the store if there is no keychain.
 * If the key is lost, a copy that only the recovery words open brings it back.
 */
import { createHash, randomBytes } from 'node:crypto'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { CoreError } from '../src/core_bridge/native_core'
import type { Keychain } from './keychain'
import { seal, sealedSurplus, unseal } from './seal'
import { readFileIfThere, replaceFile } from './system/files'

const keyLength = 32
const copyLength = keyLength + sealedSurplus
/** How long a read waits for the key, since the keychain may show a prompt. After that it fails with an error. */
const readTimeoutMs = 30_000
/** How long to wait for the keychain to store a new key, before the file gets it. */
const storeTimeoutMs = 3000

/** The key's name in the keychain: a hash, which doesn't help to find the key. */
const nameOf = (key: Uint8Array) => createHash('sha256').update(key).digest('hex')

/** Resolves with undefined if the answer takes longer. */
const waitAtMost = <T>(ms: number, answer: Promise<T>) => Promise.race([answer, wait(ms, undefined, { ref: false })])

const keyFile = 'device.key'
const lockedCopyFile = 'device.key.locked'
export const keyFiles = [keyFile, lockedCopyFile]

const openLockedCopy = (copy: Buffer, secret: Uint8Array) => {
  try {
    return unseal(secret, 'device.key', copy)
  } catch {
    return undefined
  }
}

export class DeviceKey {
  /** The file with the key, or with its name in the keychain. */
  readonly #path: string
  readonly #lockedCopyPath: string
  #key: Uint8Array | undefined
  #finding: Promise<Uint8Array> | undefined
  #storage: 'keychain' | 'file' = 'file'
  #erased = false

  constructor(
    dataDirectory: string,
    private readonly keychain: Keychain,
    /** If so, no new key is made, since that couldn't open the content. */
    private readonly storeHasContent: () => boolean,
  ) {
    this.#path = join(dataDirectory, keyFile)
    this.#lockedCopyPath = join(dataDirectory, lockedCopyFile)
  }

  async get() {
    if (this.#key) return this.#key
    this.#finding ??= this.#find().finally(() => {
      this.#finding = undefined
    })
    const key = await waitAtMost(readTimeoutMs, this.#finding)
    if (!key) throw new CoreError('KEY_UNAVAILABLE: no keys')
    this.#key ??= key
    return this.#key
  }

  /** Whether the keychain or the file has the key. */
  async storage() {
    await this.get()
    return this.#storage
  }

  /** Saves a copy of the key that only `secret` opens, which is derived from the recovery words. */
  async saveLockedCopy(secret: Uint8Array) {
    const key = await this.get()
    const copy = this.#lockedCopy
    const isCurrent = copy && openLockedCopy(copy, secret)?.equals(key)
    if (!isCurrent) replaceFile(this.#lockedCopyPath, seal(secret, 'device.key', key))
  }

  /** Gets the key back from its locked copy. */
  async unlock(secret: Uint8Array) {
    if (!this.#lockedCopy) throw new CoreError('there is no locked key copy')
    const key = openLockedCopy(this.#lockedCopy, secret)
    if (!key) throw new CoreError("These words don't unlock the account on this computer.")
    await this.#store(key)
    this.#key = key
  }

  erase() {
    this.#erased = true
    const name = this.#nameInKeychain()
    if (name) this.keychain({ does: 'forget', name })
    for (const path of [this.#path, this.#lockedCopyPath]) rmSync(path, { force: true })
  }

  /** A copy with the wrong length counts as missing: on a full disk only a part of it may have been written. */
  get #lockedCopy() {
    const copy = existsSync(this.#lockedCopyPath) ? readFileSync(this.#lockedCopyPath) : undefined
    return copy?.length === copyLength ? copy : undefined
  }

  #nameInKeychain() {
    return /^keychain:([0-9a-f]{64})$/.exec(readFileIfThere(this.#path) ?? '')?.[1]
  }

  async #find() {
    if (!existsSync(this.#path)) {
      // a store with content never gets a new key: without the old one it waits to be unlocked
      if (this.storeHasContent()) throw new CoreError('KEY_UNAVAILABLE: no keys')
      const key = randomBytes(keyLength)
      await this.#store(key)
      return key
    }
    const content = readFileSync(this.#path)
    if (content.length === keyLength) {
      // the system may have a keychain now, which is safer
      this.#store(content).catch(() => {})
      return content
    }
    const name = this.#nameInKeychain()
    if (!name) throw new CoreError('KEY_UNAVAILABLE: bad device key')
    const key = await this.keychain({ does: 'read', name })
    if (!key || nameOf(key) !== name) throw new CoreError('KEY_UNAVAILABLE: no keys')
    this.#storage = 'keychain'
    return key
  }

  /** Stores the key in the keychain. If the keychain doesn't confirm that soon, the key is in the file until it does. */
  async #store(key: Uint8Array) {
    const name = nameOf(key)
    this.#storage = 'file'
    const moveToKeychain = async () => {
      const stored = await this.keychain({ does: 'keep', name, secret: key })
      if (!stored || nameOf(stored) !== name) return
      // the person has erased everything while the keychain's prompt was open
      if (this.#erased) {
        await this.keychain({ does: 'forget', name })
        return
      }
      replaceFile(this.#path, `keychain:${name}`)
      this.#storage = 'keychain'
    }
    await waitAtMost(storeTimeoutMs, moveToKeychain())
    if (this.#storage === 'file' && !this.#erased) replaceFile(this.#path, key)
  }
}
