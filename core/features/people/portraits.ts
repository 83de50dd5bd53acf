/** People's own pictures: one each, on every node that they deal with. */
import { readPictureHeader } from '../../../src/platform/picture_header'
import { largestPortrait, portraitId } from '../../model/portrait'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { storePortrait } from '../../protocol/file_operations'

export const servePortraits = (node: HomeNode) => {
  const { changes, files } = node
  node.serve(storePortrait, async ({ picture }, _connection, { accountId }) => {
    demand(picture.length <= largestPortrait, 'The picture is too big.')
    demand(picture.length === 0 || readPictureHeader(picture) !== undefined, 'bad picture')
    const id = await portraitId(accountId, picture)
    await changes.make(() => {
      files.detach(accountId, accountId)
      if (picture.length === 0) return
      files.put({ id, communityId: accountId, channelId: '', accountId, belongsTo: accountId }, picture)
    })
  })
}
