/** Gets GIFs of the GIF service through the person's home node. */
import { idFromBytes } from '../model/ids'
import { digest } from '../model/keys'
import { readGif } from '../protocol/file_operations'
import type { Session } from './session'
import { download } from './transfers'

const utf8 = new TextEncoder()

export const gifOf = async ({ home, fileCache }: Session, address: string) => {
  // hashed, because keys in the device's store aren't encrypted, and the address tells what the GIF shows
  const id = idFromBytes(await digest(utf8.encode(address)))
  const cached = await fileCache.get('gif', id)
  if (cached) return cached
  const gif = await download((from, most) => home.ask(readGif, { address, from, most }))
  await fileCache.put('gif', id, gif).catch(() => {})
  return gif
}
