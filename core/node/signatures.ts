/** Digests and signatures without `await`: within a change of the node nothing can be awaited. */
import { createHash, createPublicKey, verify } from 'node:crypto'
import { CoreError } from '../../src/core_bridge/native_core'
import { idFromBytes } from '../model/ids'
import { signedText, wrapping } from '../model/keys'
import { type KnownProfile, profilePurpose, readProfile, type SignedProfile } from '../model/profile'
import { type About, founderOf, handoverPurpose, handoverText, idSource } from '../model/rows'

export const digestId = (content: string | Uint8Array) => idFromBytes(createHash('sha256').update(content).digest())

export const communityIdOf = (known: Pick<About, 'kind' | 'seed'>) => digestId(idSource(known))

export const isSigned = (publicKey: Uint8Array, purpose: string, statement: Uint8Array, signature: Uint8Array) => {
  try {
    const der = Buffer.concat([Buffer.from(wrapping.publicEd25519, 'hex'), publicKey])
    const key = createPublicKey({ key: der, format: 'der', type: 'spki' })
    return verify(null, signedText(purpose, statement), key, signature)
  } catch {
    return false // `publicKey` isn't a key at all
  }
}

/** Checks a signed profile and returns it. `id` is the account that has signed it. */
export const openProfile = (signed: SignedProfile): { readonly id: string; readonly known: KnownProfile } => {
  const profile = readProfile(signed)
  if (!isSigned(profile.accountKey, profilePurpose, signed.content, signed.signature)) {
    throw new CoreError('no account document')
  }
  for (const { id, signKey, sealKey } of profile.devices) {
    if (id !== digestId(Buffer.concat([signKey, sealKey]))) throw new CoreError('no account document')
  }
  return { id: digestId(profile.accountKey), known: { ...signed, profile } }
}

/** Finds the owner of a community by the signed handovers since its founder. Undefined if one of them isn't valid. */
export const ownerOf = (
  communityId: string,
  about: Pick<About, 'seed' | 'handovers'>,
  profileOf: (accountId: string) => KnownProfile | undefined,
) => {
  let owner = founderOf(about)
  for (const [earlierHandovers, { to, device, signature }] of about.handovers.entries()) {
    const key = profileOf(owner)?.profile.devices.find(({ id }) => id === device)?.signKey
    if (!key || !isSigned(key, handoverPurpose, handoverText(communityId, to, earlierHandovers), signature))
      return undefined
    owner = to
  }
  return owner
}
