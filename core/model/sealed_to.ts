/** Seals something small to several devices. Each gets a box of its own, which no other device can open. */
import { bytes, list, optional, type Value } from '../../src/core_bridge/wire'
import { field, growing } from './growing'
import { randomBytes, SealKeyPair, seal, unseal } from './keys'
import type { Device } from './profile'
import { KeyBox } from './rows'

/** In bytes. Sealed it has 28 more, and nodes cut off boxes above 200 (`SealedSecret`). */
const longestInBox = 172
/** For more devices, even something short is sealed only once. */
const mostCopies = 100

export const SealedTo = growing({
  /** The public half of the key pair that every box was sealed with. */
  sealedWith: field(1, bytes),
  boxes: field(2, list(KeyBox)),
  /** Set if the content was too large to be repeated in every box: these then have the key for it. */
  content: field(3, optional(bytes)),
})
export type SealedTo = Value<typeof SealedTo>

export const sealTo = async (
  devices: readonly Pick<Device, 'id' | 'sealKey'>[],
  content: Uint8Array,
  purpose: string,
): Promise<SealedTo> => {
  const oneTimeKey = await SealKeyPair.from(randomBytes(32))
  const contentKey = content.length > longestInBox || devices.length > mostCopies ? randomBytes(32) : undefined
  const boxes = await Promise.all(
    devices.map(async ({ id, sealKey }) => ({
      holder: id,
      box: await oneTimeKey.sealFor(sealKey, purpose, contentKey ?? content, id),
    })),
  )
  return { sealedWith: oneTimeKey.publicKey, boxes, content: contentKey && (await seal(contentKey, content, purpose)) }
}

/** Undefined if there is no box for the device, or if it can't be opened. */
export const openSealedTo = async (
  { id, receiver }: { readonly id: string; readonly receiver: SealKeyPair },
  { sealedWith, boxes, content }: SealedTo,
  purpose: string,
) => {
  const box = boxes.find(({ holder }) => holder === id)?.box
  const opened = box && (await receiver.open(sealedWith, purpose, box, id).catch(() => undefined))
  return opened && content ? unseal(opened, content, purpose).catch(() => undefined) : opened
}
