/** Creates accounts for bots that run on the node. They are like other accounts, with one device whose keys the node has. */
import { createPrivateKey, createPublicKey, randomBytes, sign } from 'node:crypto'
import { encode, make } from '../../../src/core_bridge/wire'
import { signedText, wrapping } from '../../model/keys'
import { Device, type KnownProfile, Profile, profilePurpose } from '../../model/profile'
import { digestId } from '../../node/signatures'

type KeyType = 'Ed25519' | 'X25519'

/**
 * The secret is the bare key. Node reads it as PKCS#8 once the prefix for its type stands before
 * it.
 */
const privateKey = (type: KeyType, secret: Uint8Array) =>
  createPrivateKey({
    key: Buffer.concat([Buffer.from(wrapping[type], 'hex'), secret]),
    format: 'der',
    type: 'pkcs8',
  })

/** The last 32 bytes of this format are the key itself. */
const publicKeyOf = (type: KeyType, secret: Uint8Array) =>
  new Uint8Array(createPublicKey(privateKey(type, secret)).export({ format: 'der', type: 'spki' }).subarray(-32))

/**
 * The signature covers exactly the bytes in `content`, together with the purpose, so they must be
 * kept as they are; `profile` is the same data in readable form.
 */
const signed = (accountSecret: Uint8Array, profile: Profile): KnownProfile => {
  const content = encode(Profile, profile)
  // No digest is named because Ed25519 does its own hashing.
  const signature = new Uint8Array(
    sign(null, signedText(profilePurpose, content), privateKey('Ed25519', accountSecret)),
  )
  return { content, signature, profile }
}

export const newBotAccount = (homeServer: string, name: string) => {
  const secret = () => new Uint8Array(randomBytes(32))
  const [accountSecret, signSecret, sealSecret] = [secret(), secret(), secret()]
  const accountKey = publicKeyOf('Ed25519', accountSecret)
  const signKey = publicKeyOf('Ed25519', signSecret)
  const sealKey = publicKeyOf('X25519', sealSecret)
  // Made from both public keys, signing key first; another order would give another id.
  const deviceId = digestId(Buffer.concat([signKey, sealKey]))
  const now = Date.now()
  const devices = [make(Device, { id: deviceId, signKey, sealKey, addedAt: now })]
  const known = signed(
    accountSecret,
    make(Profile, { accountKey, number: 1, name, homeServer, createdAt: now, devices }),
  )
  // The id depends only on the account key, so it survives renaming. The secrets are random and
  // can't be derived again: without `accountSecret`, `renamed` can't sign.
  return { id: digestId(accountKey), known, secrets: { accountSecret, deviceId, signSecret, sealSecret } }
}

/**
 * Needs the secret that belongs to the profile's `accountKey`. Keys and devices stay, while the
 * number grows by one: the first renaming turns 1 into 2.
 */
export const renamed = ({ profile }: KnownProfile, accountSecret: Uint8Array, name: string) =>
  signed(accountSecret, { ...profile, name, number: profile.number + 1 })
