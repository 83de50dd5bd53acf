/** A new device of an account: its keys, and its name among the others. */
import { deviceName } from '../../src/platform/device_name'
import { type Bytes, Receiver, randomBytes, Signer } from '../model/keys'
import { activeDevices, type Device, deviceIdOf, type Profile } from '../model/profile'

export interface NewDevice {
  readonly listed: Device
  readonly signSecret: Bytes
  readonly sealSecret: Bytes
}

export const newDevice = async (): Promise<NewDevice> => {
  const signSecret = randomBytes(32)
  const sealSecret = randomBytes(32)
  const signKey = (await Signer.from(signSecret)).publicKey
  const sealKey = (await Receiver.from(sealSecret)).publicKey
  const listed = {
    id: await deviceIdOf({ signKey, sealKey }),
    name: deviceName(),
    signKey,
    sealKey,
    addedAt: Date.now(),
  }
  return { listed, signSecret, sealSecret }
}

/**
 * What two profiles of one account say together. They part where its home node came back from a backup and devices that didn't
 * know of each other's changes each added one: all are there, and whatever either removed is removed.
 */
export const united = (one: Profile, other: Profile): Profile => {
  const [older, newer] = one.number < other.number ? [one, other] : [other, one]
  const before = new Map(older.devices.map((device) => [device.id, device]))
  const devices = newer.devices.map((device) => {
    const removedAt = device.removedAt ?? before.get(device.id)?.removedAt
    before.delete(device.id)
    return { ...device, removedAt }
  })
  return [...before.values()].reduce(withDevice, { ...newer, devices })
}

/** Lists a device with the others; whoever removes one by its name removes no other. */
export const withDevice = (profile: Profile, device: Device): Profile => {
  const taken = new Set(activeDevices(profile).map(({ name }) => name))
  let name = device.name
  for (let number = 2; taken.has(name); number++) name = `${device.name} ${number}`.trim()
  return { ...profile, devices: [...profile.devices, { ...device, name }] }
}
