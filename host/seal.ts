/** Encrypts values of the device's store. A value can only be decrypted under the name for which it was encrypted. */
import { createCipheriv, createDecipheriv, randomFillSync } from 'node:crypto'

const nonceLength = 12
const tagLength = 16
/** How many bytes longer a value is when it is encrypted. */
export const sealedSurplus = nonceLength + tagLength

/** Random bytes for many nonces are made at once: one by one, that takes longer than the encryption. None is used twice. */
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
