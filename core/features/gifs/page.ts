/** The GIF service, asked through the person's home node. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { idFromBytes } from '../../model/ids'
import { digest } from '../../model/keys'
import type { Session } from '../../page/session'
import { download } from '../../page/transfers'
import { readGif, searchGifs } from '../../protocol/file_operations'

const utf8 = new TextEncoder()

export const serveGifs = (table: OperationTable<Session>) => {
  table.serve(core.gifSearch, (search, { home }) => home.read(searchGifs, search))

  table.serve(core.gifBytes, async ({ address }, { home, kept }) => {
    // names in the device's store can be read, and an address says what is shown
    const id = idFromBytes(await digest(utf8.encode(address)))
    const known = await kept.get('gif', id)
    if (known) return known
    const gif = await download((from) => home.read(readGif, { address, from }))
    await kept.put('gif', id, gif).catch(() => {})
    return gif
  })
}
