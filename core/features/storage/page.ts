/** Serves how much this device stores, and the limits for that. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { storeSize } from '../../../src/platform/host_operations'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'

/**
 * The rules of a community are forwarded, since its node keeps them. The other operations concern
 * this device's own store and file cache.
 */
export const serveStorage = (table: OperationTable<Session>) => {
  forwardToCommunity(table, core.communityStorage, core.setCommunityStorage)

  table.serve(core.storage, async (_args, { fileCache, host }) => {
    const { picture, file, gif, icon } = await fileCache.sizes()
    const { pictureMib, gifMib } = await fileCache.limits()
    // Messages aren't measured themselves: they are what remains of the whole store without the
    // cached files. The sizes are read one after the other, so the difference could fall below 0
    // if something changes in between.
    return {
      messageBytes: Math.max(0, (await host(storeSize, {})) - picture - file - gif - icon),
      pictureBytes: picture,
      gifBytes: gif,
      avatarBytes: icon,
      fileBytes: file,
      pictureLimitMib: pictureMib,
      gifLimitMib: gifMib,
    }
  })

  table.serve(core.setCacheLimits, ({ pictureLimitMib, gifLimitMib }, { fileCache }) =>
    fileCache.setLimits({ pictureMib: pictureLimitMib, gifMib: gifLimitMib }),
  )

  // Goes to the file cache alone and sends nothing to the nodes.
  table.serve(core.clearStorage, (_args, { fileCache }) => fileCache.clear())
}
