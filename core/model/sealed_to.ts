/** Something small that is sealed to each of some devices, in boxes that open nowhere else. */
import { bytes, list, type Value } from '../../src/core_bridge/wire'
import { field, growing } from './growing'
import type { Bytes } from './keys'
import { derive, joined, Receiver, randomBytes, seal, unseal } from './keys'
import type { Device } from './profile'
import { KeyBox } from './rows'

/** `sealedWith` is the public half of the key pair that every box was sealed with. */
export const SealedTo = growing({ sealedWith: field(1, bytes), boxes: field(2, list(KeyBox)) })
export type SealedTo = Value<typeof SealedTo>

const boxKey = (shared: Bytes, sealedWith: Uint8Array, sealKey: Uint8Array, purpose: string) =>
  derive(joined(shared, sealedWith, sealKey), purpose)

export const sealTo = async (
  devices: readonly Pick<Device, 'id' | 'sealKey'>[],
  content: Uint8Array,
  purpose: string,
): Promise<SealedTo> => {
  const once = await Receiver.from(randomBytes(32))
  const boxes = await Promise.all(
    devices.map(async ({ id, sealKey }) => {
      const shared = await once.agree(sealKey).catch(() => undefined)
      const key = shared && (await boxKey(shared, once.publicKey, sealKey, purpose))
      // whoever lists something that is no key reads nothing
      return { holder: id, box: key ? await seal(key, content, id) : new Uint8Array() }
    }),
  )
  return { sealedWith: once.publicKey, boxes }
}

/** Nothing where there is no box for the device, or rubbish in it. */
export const openSealedTo = async (
  { id, receiver }: { readonly id: string; readonly receiver: Receiver },
  { sealedWith, boxes }: SealedTo,
  purpose: string,
) => {
  const box = boxes.find(({ holder }) => holder === id)?.box
  if (!box) return undefined
  try {
    const key = await boxKey(await receiver.agree(sealedWith), sealedWith, receiver.publicKey, purpose)
    return await unseal(key, box, id)
  } catch {
    return undefined
  }
}
