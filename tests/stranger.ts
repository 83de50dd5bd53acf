/** An account whose page does as it likes, for tests of what a node takes. Import it after `core_people`. */
import { randomId } from '../core/ids'
import { randomBytes, Signer } from '../core/keys'
import { Connections } from '../core/page/connections'
import { accountIdOf, type Device, signProfile } from '../core/profile'

export const newDevice = async () => {
  const signer = await Signer.from(randomBytes(32))
  const listed: Device = { id: randomId(), name: '', signKey: signer.publicKey, sealKey: randomBytes(32), addedAt: 0 }
  return { signer, listed }
}

/** The account's way to nodes from one of its devices, with a profile that lists those given. */
export const connectionsOf = async (
  owner: Signer,
  homeServer: string,
  number: number,
  devices: readonly Device[],
  { signer, listed }: Awaited<ReturnType<typeof newDevice>>,
) => {
  const about = { homeServer, createdAt: 0, picture: '', banner: '', about: '', color: undefined }
  const profile = await signProfile(owner, { accountKey: owner.publicKey, number, name: 'Eve', devices, ...about })
  return new Connections({ deviceId: listed.id, signer, profile, onNewerProfile: () => {} })
}

export const strangerTo = async (address: string) => {
  const owner = await Signer.from(randomBytes(32))
  const device = await newDevice()
  const links = await connectionsOf(owner, address, 1, [device.listed], device)
  return { id: await accountIdOf(owner.publicKey), links }
}
