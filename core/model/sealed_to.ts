/** Seals something small to several devices. Each gets a box of its own, which no other device can open. */
import { bytes, list, type Value } from '../../src/core_bridge/wire'
import { field, growing } from './growing'
import { randomBytes, SealKeyPair } from './keys'
import type { Device } from './profile'
import { KeyBox } from './rows'

/** `sealedWith` is the public half of the key pair that every box was sealed with. */
export const SealedTo = growing({ sealedWith: field(1, bytes), boxes: field(2, list(KeyBox)) })
export type SealedTo = Value<typeof SealedTo>

export const sealTo = async (
  devices: readonly Pick<Device, 'id' | 'sealKey'>[],
  content: Uint8Array,
  purpose: string,
): Promise<SealedTo> => {
  const oneTimeKey = await SealKeyPair.from(randomBytes(32))
  const boxes = await Promise.all(
    devices.map(async ({ id, sealKey }) => ({
      holder: id,
      box: await oneTimeKey.sealFor(sealKey, purpose, content, id),
    })),
  )
  return { sealedWith: oneTimeKey.publicKey, boxes }
}

/** Undefined if there is no box for the device, or if it can't be opened. */
export const openSealedTo = async (
  { id, receiver }: { readonly id: string; readonly receiver: SealKeyPair },
  { sealedWith, boxes }: SealedTo,
  purpose: string,
) => {
  const box = boxes.find(({ holder }) => holder === id)?.box
  return box && receiver.open(sealedWith, purpose, box, id).catch(() => undefined)
}
