/** The keys of accounts and devices, on Web Crypto: Ed25519 signs, X25519 agrees, AES-GCM seals, HKDF derives. */
import { CoreError } from '../../src/core_bridge/native_core'

export type Bytes = Uint8Array<ArrayBuffer>

const { subtle } = crypto

const utf8 = new TextEncoder()

/** What has to stand before the 32 bytes of a key so that it can be imported. */
export const wrapping = {
  Ed25519: '302e020100300506032b657004220420',
  X25519: '302e020100300506032b656e04220420',
  publicEd25519: '302a300506032b6570032100',
} as const

export const fromHex = (hex: string): Bytes =>
  Uint8Array.from(hex.match(/../g) ?? [], (byte) => Number.parseInt(byte, 16))

export const inHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')

export const joined = (...parts: readonly Uint8Array[]): Bytes => {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

/** Copies bytes, because Web Crypto doesn't accept memory that threads share, and `Uint8Array` may be such. */
export const asBytes = (some: Uint8Array): Bytes => new Uint8Array(some)

export const sameBytes = (a: Uint8Array, b: Uint8Array) => a.length === b.length && a.every((byte, i) => byte === b[i])

export const randomBytes = (length: number) => crypto.getRandomValues(new Uint8Array(length))

export const digest = async (bytes: Bytes): Promise<Bytes> => new Uint8Array(await subtle.digest('SHA-256', bytes))

/** Derives a 32-byte key for one purpose from a secret. */
export const derive = async (secret: Bytes, purpose: string): Promise<Bytes> => {
  const key = await subtle.importKey('raw', secret, 'HKDF', false, ['deriveBits'])
  const how = { name: 'HKDF', hash: 'SHA-256', salt: new Uint8Array(32), info: utf8.encode(purpose) }
  return new Uint8Array(await subtle.deriveBits(how, key, 256))
}

/** Derives a 32-byte key from a typed text. This is slow on purpose, so that nobody can try all possible texts. */
export const stretch = async (typed: string, salt: Bytes): Promise<Bytes> => {
  const key = await subtle.importKey('raw', utf8.encode(typed), 'PBKDF2', false, ['deriveBits'])
  const how = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: 600_000 }
  return new Uint8Array(await subtle.deriveBits(how, key, 256))
}

/** Caches imported keys, because importing takes as long as using. */
const imported = (importKey: (bytes: Bytes) => Promise<CryptoKey>) => {
  const keys = new WeakMap<Uint8Array, Promise<CryptoKey>>()
  return (bytes: Uint8Array) => {
    const key = keys.get(bytes) ?? importKey(asBytes(bytes))
    keys.set(bytes, key)
    return key
  }
}

const verifyingKey = imported((bytes) => subtle.importKey('raw', bytes, 'Ed25519', false, ['verify']))
const agreeingKey = imported((bytes) => subtle.importKey('raw', bytes, 'X25519', false, []))
const sealingKey = imported((bytes) => subtle.importKey('raw', bytes, 'AES-GCM', false, ['encrypt', 'decrypt']))

const taggingKey = imported((bytes) =>
  subtle.importKey('raw', bytes, { name: 'HMAC', hash: 'SHA-256' }, false, ['sign']),
)

/** Proves a statement to somebody who knows the same secret (HMAC). */
export const tagFor = async (secret: Uint8Array, statement: Bytes): Promise<Bytes> =>
  new Uint8Array(await subtle.sign('HMAC', await taggingKey(secret), statement))

const publicOf = async (key: CryptoKey): Promise<Bytes> => {
  const { x } = await subtle.exportKey('jwk', key)
  const base64 = (x ?? '').replaceAll('-', '+').replaceAll('_', '/')
  return Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
}

const importPrivate = async (algorithm: 'Ed25519' | 'X25519', secret: Uint8Array, use: KeyUsage) => {
  const key = await subtle.importKey('pkcs8', joined(fromHex(wrapping[algorithm]), secret), algorithm, true, [use])
  return { key, publicKey: await publicOf(key) }
}

/** The bytes that are signed: the purpose, then the statement. */
export const signedText = (purpose: string, statement: Uint8Array) => joined(utf8.encode(`${purpose}\n`), statement)

/** Signs statements. The purpose is signed too, so that a signature can't be used for anything else. */
export class Signer {
  private constructor(
    private readonly key: CryptoKey,
    readonly publicKey: Bytes,
  ) {}

  static async from(secret: Uint8Array) {
    const { key, publicKey } = await importPrivate('Ed25519', secret, 'sign')
    return new Signer(key, publicKey)
  }

  async sign(purpose: string, statement: Uint8Array): Promise<Bytes> {
    return new Uint8Array(await subtle.sign('Ed25519', this.key, signedText(purpose, statement)))
  }
}

/** A signature to check. */
export interface SignatureQuestion {
  readonly publicKey: Uint8Array
  readonly signed: Uint8Array
  readonly signature: Uint8Array
}

export const checkOnThisThread = async ({ publicKey, signed, signature }: SignatureQuestion) => {
  try {
    return await subtle.verify('Ed25519', await verifyingKey(publicKey), asBytes(signature), asBytes(signed))
  } catch {
    return false // `publicKey` isn't a key at all
  }
}

let check: (question: SignatureQuestion) => Promise<boolean> = checkOnThisThread

/** Replaces the function that checks signatures, so that it can run on other threads. */
export const checkSignaturesBy = (checker: typeof check) => {
  check = checker
}

export const isSigned = (publicKey: Uint8Array, purpose: string, statement: Uint8Array, signature: Uint8Array) =>
  check({ publicKey, signed: signedText(purpose, statement), signature })

/** Seals content for other key pairs, and opens what they seal for this one. Each device has one; others are used only once. */
export class SealKeyPair {
  private constructor(
    private readonly key: CryptoKey,
    readonly publicKey: Bytes,
  ) {}

  static async from(secret: Uint8Array) {
    const { key, publicKey } = await importPrivate('X25519', secret, 'deriveBits')
    return new SealKeyPair(key, publicKey)
  }

  /** The secret that follows from this private key and the other public key; the other side gets the same. */
  async agree(publicKey: Uint8Array): Promise<Bytes> {
    const how = { name: 'X25519', public: await agreeingKey(publicKey) }
    return new Uint8Array(await subtle.deriveBits(how, this.key, 256))
  }

  /**
   * Seals content so that only the device with the public key `sealKey` can open it, and only with the same `purpose` (the kind of
   * content) and `context` (an id that belongs to it). The box is empty if `sealKey` isn't a valid key, so that one such device
   * doesn't keep others from getting their boxes.
   */
  async sealFor(sealKey: Uint8Array, purpose: string, content: Uint8Array, context: string): Promise<Bytes> {
    const shared = await this.agree(sealKey).catch(() => undefined)
    return shared ? seal(await boxKey(shared, this.publicKey, sealKey, purpose), content, context) : new Uint8Array()
  }

  /** Opens a box that was sealed for this key. `sealedWith` is the public key of whoever sealed it. */
  async open(sealedWith: Uint8Array, purpose: string, box: Uint8Array, context: string): Promise<Bytes> {
    return unseal(await boxKey(await this.agree(sealedWith), sealedWith, this.publicKey, purpose), box, context)
  }
}

/** Both public keys are included, so that the result fits no other pair. */
const boxKey = (shared: Bytes, sealedWith: Uint8Array, sealKey: Uint8Array, purpose: string) =>
  derive(joined(shared, sealedWith, sealKey), purpose)

const nonceLength = 12

const sealBy = async (nonce: Bytes, secret: Bytes, content: Uint8Array, context: string): Promise<Bytes> => {
  const key = await sealingKey(secret)
  const how = { name: 'AES-GCM', iv: nonce, additionalData: utf8.encode(context) }
  return joined(nonce, new Uint8Array(await subtle.encrypt(how, key, asBytes(content))))
}

/** Encrypts bytes under a 32-byte key; `context` must be the same when they are opened. */
export const seal = (secret: Bytes, content: Uint8Array, context = '') =>
  sealBy(randomBytes(nonceLength), secret, content, context)

/** Seals without a random part, so that the result is the same each time. The key must never seal anything else. */
export const sealAlike = (keyOfThisAlone: Bytes, content: Uint8Array, context: string) =>
  sealBy(new Uint8Array(nonceLength), keyOfThisAlone, content, context)

export const unseal = async (secret: Bytes, sealed: Uint8Array, context = ''): Promise<Bytes> => {
  const key = await sealingKey(secret)
  const how = { name: 'AES-GCM', iv: asBytes(sealed.subarray(0, nonceLength)), additionalData: utf8.encode(context) }
  try {
    return new Uint8Array(await subtle.decrypt(how, key, asBytes(sealed.subarray(nonceLength))))
  } catch {
    throw new CoreError("can't open the sealed box")
  }
}
