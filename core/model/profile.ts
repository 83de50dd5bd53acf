/**
 * What an account says about itself: its name, pictures and devices. A profile is numbered, and signed with a key that is made
 * from the recovery words. The account's pages send the newest one to all nodes that they use; nodes refuse an older one.
 */
import { CoreError } from '../../src/core_bridge/native_core'
import {
  bytes,
  decode,
  encode,
  type Lasting,
  list,
  optional,
  settled,
  text,
  u32,
  u64,
  type Value,
} from '../../src/core_bridge/wire'
import { field, growing } from './growing'
import { idFromBytes, isId } from './ids'
import { asBytes, type Bytes, digest, isSigned, joined, type Signer, sameBytes } from './keys'

/** A removed device stays in the list, because its earlier messages are checked with its key. */
export const Device = growing({
  id: field(1, text),
  name: field(2, text),
  signKey: field(3, bytes),
  sealKey: field(4, bytes),
  addedAt: field(5, u64),
  removedAt: field(6, optional(u64)),
})
export type Device = Value<typeof Device>

export const Profile = growing({
  accountKey: field(1, bytes),
  number: field(2, u32),
  name: field(3, text),
  /** The address of the account's home node. */
  homeServer: field(4, text),
  createdAt: field(5, u64),
  picture: field(6, text),
  banner: field(7, text),
  about: field(8, text),
  color: field(9, optional(u32)),
  devices: field(10, list(Device)),
})
export type Profile = Value<typeof Profile>

export const SignedProfile = settled({ content: bytes, signature: bytes })
export type SignedProfile = Value<typeof SignedProfile>

/** A signed profile with its decoded content. This doesn't say that the signature is right: `openProfile` checks it. */
export interface KnownProfile extends SignedProfile {
  readonly profile: Profile
}

export const toKnownProfile = (signed: SignedProfile): KnownProfile => ({
  ...signed,
  profile: decode(Profile, signed.content),
})

export const KnownProfile: Lasting<KnownProfile> = {
  lasting: true,
  type: SignedProfile.type,
  write: SignedProfile.write,
  read: (from) => toKnownProfile(SignedProfile.read(from)),
}

export const profilePurpose = 'velwyn profile'

/** In bytes: enough for hundreds of devices. Each member of a community gets the profiles of all others. */
const largestProfile = 32 * 1024
const longestName = 100
/** The text that people write about themselves, in characters. */
export const longestAbout = 190

const badProfile = () => new CoreError('no account document')

export const accountIdOf = async (accountKey: Uint8Array) => idFromBytes(await digest(asBytes(accountKey)))

export const signProfile = async (signer: Signer, profile: Profile): Promise<SignedProfile> => {
  const content: Bytes = asBytes(encode(Profile, profile))
  return { content, signature: await signer.sign(profilePurpose, content) }
}

/** Decodes a profile and checks its size, but not its signature. */
export const readProfile = ({ content }: SignedProfile) => {
  const profile = decode(Profile, content)
  const { name, about, devices } = profile
  const isShort = content.length <= largestProfile && name.length <= longestName && about.length <= longestAbout
  if (!isShort || !devices.every(({ id }) => isId(id))) throw badProfile()
  return profile
}

/** The id is a digest of the device's keys, so that nobody can sign in with the id of another device. */
export const deviceIdOf = async ({ signKey, sealKey }: Pick<Device, 'signKey' | 'sealKey'>) =>
  idFromBytes(await digest(joined(signKey, sealKey)))

/** Reads a profile after checking that its own account signed it. */
export const openProfile = async (signed: SignedProfile) => {
  const profile = readProfile(signed)
  const { content, signature } = signed
  if (!(await isSigned(profile.accountKey, profilePurpose, content, signature))) throw badProfile()
  for (const device of profile.devices) {
    if (device.id !== (await deviceIdOf(device))) throw badProfile()
  }
  return { id: await accountIdOf(profile.accountKey), profile }
}

/**
 * Whether a newer profile of an account may follow an older one: devices can be added and removed, but not changed, restored or
 * left out.
 */
export const maySucceed = (before: Profile, after: Profile) =>
  before.devices.every((device) => {
    const now = after.devices.find(({ id }) => id === device.id)
    return (
      now !== undefined &&
      sameBytes(now.signKey, device.signKey) &&
      sameBytes(now.sealKey, device.sealKey) &&
      (device.removedAt === undefined || now.removedAt !== undefined)
    )
  })

export const newerOf = <T extends { readonly profile: Profile }>(one: T, other: T | undefined) =>
  other && other.profile.number > one.profile.number ? other : one

export const activeDevices = ({ devices }: Pick<Profile, 'devices'>) =>
  devices.filter(({ removedAt }) => removedAt === undefined)
