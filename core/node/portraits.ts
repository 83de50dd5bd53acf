/** People's own pictures: one each, on every node that they deal with. */
import { readPictureHeader } from '../../src/platform/picture_header'
import { storePortrait } from '../file_operations'
import { largestPortrait, portraitId } from '../portrait'
import type { HomeNode } from './home_node'
import { demand } from './rules'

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
