/** An account whose page does as it likes, for tests of what a node takes. Import it after `core_people`. */
import { randomId } from '../core/ids'
import { randomBytes, Signer } from '../core/keys'
import { Connections } from '../core/page/connections'
import { accountIdOf, signProfile } from '../core/profile'

export const strangerTo = async (address: string) => {
  const owner = await Signer.from(randomBytes(32))
  const signer = await Signer.from(randomBytes(32))
  const device = { id: randomId(), name: '', signKey: signer.publicKey, sealKey: randomBytes(32), addedAt: 0 }
  const about = { homeServer: address, createdAt: 0, picture: '', banner: '', about: '', color: undefined }
  const content = { accountKey: owner.publicKey, number: 1, name: 'Eve', devices: [device], ...about }
  const profile = await signProfile(owner, content)
  const links = new Connections({ deviceId: device.id, signer, profile, onNewerProfile: () => {} })
  return { id: await accountIdOf(owner.publicKey), links }
}
