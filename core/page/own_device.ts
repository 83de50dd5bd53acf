/** The devices in an account's profile: makes a new one, adds it, and merges two lists. */
import { deviceName } from '../../src/platform/device_name'
import { type Bytes, randomBytes, SealKeyPair, Signer } from '../model/keys'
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
  const sealKey = (await SealKeyPair.from(sealSecret)).publicKey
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
 * Merges two profiles of one account when neither continues the other. That happens after its home node was restored from a
 * backup, if two devices have changed the list and neither knew of the other's change. All devices that either has added are
 * kept, and all removals hold.
 */
export const mergeProfiles = (one: Profile, other: Profile): Profile => {
  const [older, newer] = one.number < other.number ? [one, other] : [other, one]
  const unmatched = new Map(older.devices.map((device) => [device.id, device]))
  const devices = newer.devices.map((device) => {
    const removedAt = device.removedAt ?? unmatched.get(device.id)?.removedAt
    unmatched.delete(device.id)
    return { ...device, removedAt }
  })
  return [...unmatched.values()].reduce(withDevice, { ...newer, devices })
}

/** Adds a device to the profile. If another one has the same name, it gets a number, so that people can tell them apart. */
export const withDevice = (profile: Profile, device: Device): Profile => {
  const taken = new Set(activeDevices(profile).map(({ name }) => name))
  let name = device.name
  for (let number = 2; taken.has(name); number++) name = `${device.name} ${number}`.trim()
  return { ...profile, devices: [...profile.devices, { ...device, name }] }
}
