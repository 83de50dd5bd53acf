/** GIFs of the service, which the person's home node asks for them. */
import { idFromBytes } from '../model/ids'
import { digest } from '../model/keys'
import { readGif } from '../protocol/file_operations'
import type { Session } from './session'
import { download } from './transfers'

const utf8 = new TextEncoder()

export const gifOf = async ({ home, kept }: Session, address: string) => {
  // names in the device's store can be read, and an address says what is shown
  const id = idFromBytes(await digest(utf8.encode(address)))
  const known = await kept.get('gif', id)
  if (known) return known
  const gif = await download((from, most) => home.ask(readGif, { address, from, most }))
  await kept.put('gif', id, gif).catch(() => {})
  return gif
}
