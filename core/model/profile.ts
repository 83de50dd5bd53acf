/**
 * What an account says about itself: its name, picture and devices, numbered and signed with the key that its recovery
 * words make. Its pages bring it to every node they deal with; an older one is refused there.
 */
import { CoreError } from '../../src/core_bridge/native_core'
import {
  bytes,
  type Codec,
  decode,
  encode,
  fields,
  list,
  optional,
  text,
  u32,
  u64,
  type Value,
} from '../../src/core_bridge/wire'
import { idFromBytes, isId } from './ids'
import { type Bytes, digest, isSigned, joined, type Signer, sameBytes } from './keys'

/** A removed device stays listed: it wrote messages that are still checked. */
export const Device = fields({
  id: text,
  name: text,
  signKey: bytes,
  sealKey: bytes,
  addedAt: u64,
  removedAt: optional(u64),
})
export type Device = Value<typeof Device>

export const Profile = fields({
  accountKey: bytes,
  number: u32,
  name: text,
  homeServer: text,
  createdAt: u64,
  picture: text,
  banner: text,
  about: text,
  color: optional(u32),
  devices: list(Device),
})
export type Profile = Value<typeof Profile>

export const SignedProfile = fields({ content: bytes, signature: bytes })
export type SignedProfile = Value<typeof SignedProfile>

/** A signed profile with its content at hand. On the wire it is the signed one alone. */
export interface KnownProfile extends SignedProfile {
  readonly profile: Profile
}

export const withContent = (signed: SignedProfile): KnownProfile => ({
  ...signed,
  profile: decode(Profile, signed.content),
})

export const KnownProfile: Codec<KnownProfile> = {
  type: SignedProfile.type,
  write: SignedProfile.write,
  read: (from) => withContent(SignedProfile.read(from)),
}

export const profilePurpose = 'velwyn profile'

/** Room for hundreds of devices. Every member of a community has everybody's. */
const largestProfile = 32 * 1024
const longestName = 100
/** What people write about themselves. */
export const longestAbout = 190

export const accountIdOf = async (accountKey: Uint8Array) => idFromBytes(await digest(joined(accountKey)))

export const signProfile = async (signer: Signer, profile: Profile): Promise<SignedProfile> => {
  const content: Bytes = joined(encode(Profile, profile))
  return { content, signature: await signer.sign(profilePurpose, content) }
}

/** Reads a profile within its bounds; whose it is only the signature tells. */
export const readProfile = ({ content }: SignedProfile) => {
  const profile = decode(Profile, content)
  const { name, about, devices } = profile
  const isShort = content.length <= largestProfile && name.length <= longestName && about.length <= longestAbout
  if (!isShort || !devices.every(({ id }) => isId(id))) throw new CoreError('no account document')
  return profile
}

/** Reads a profile after checking that its own account signed it. */
export const openProfile = async (signed: SignedProfile) => {
  const profile = readProfile(signed)
  const { content, signature } = signed
  if (!(await isSigned(profile.accountKey, profilePurpose, content, signature))) {
    throw new CoreError('no account document')
  }
  return { id: await accountIdOf(profile.accountKey), profile }
}

/**
 * Whether a newer profile of the same account goes on from an older one: devices are added and removed, never changed, put
 * back or left out.
 */
export const goesOn = (before: Profile, after: Profile) =>
  before.devices.every((device, i) => {
    const now = after.devices[i]
    return (
      now?.id === device.id &&
      sameBytes(now.signKey, device.signKey) &&
      sameBytes(now.sealKey, device.sealKey) &&
      (device.removedAt === undefined || now.removedAt !== undefined)
    )
  })

export const activeDevices = (profile: Profile) => profile.devices.filter(({ removedAt }) => removedAt === undefined)
