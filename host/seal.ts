/** How values of the device's store are encrypted: bound to the name under which they lie. */
import { createCipheriv, createDecipheriv, randomFillSync } from 'node:crypto'

const nonceLength = 12
const tagLength = 16
/** By how much what is sealed grows. */
export const sealedSurplus = nonceLength + tagLength

/** Drawn for many at once: one by one that takes longer than sealing. None is used twice. */
const nonces = Buffer.alloc(nonceLength * 256)
let used = nonces.length

const newNonce = () => {
  if (used === nonces.length) {
    randomFillSync(nonces)
    used = 0
  }
  used += nonceLength
  return nonces.subarray(used - nonceLength, used)
}

export const seal = (key: Uint8Array, name: string, value: Uint8Array) => {
  const nonce = newNonce()
  const cipher = createCipheriv('aes-256-gcm', key, nonce).setAAD(Buffer.from(name))
  return Buffer.concat([nonce, cipher.update(value), cipher.final(), cipher.getAuthTag()])
}

export const unseal = (key: Uint8Array, name: string, sealed: Buffer) => {
  const end = sealed.length - tagLength
  const decipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(0, nonceLength))
    .setAAD(Buffer.from(name))
    .setAuthTag(sealed.subarray(end))
  return Buffer.concat([decipher.update(sealed.subarray(nonceLength, end)), decipher.final()])
}
