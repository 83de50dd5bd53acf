/** People's own pictures: one each, on every node that they deal with. */
import { readPictureHeader } from '../../../src/platform/picture_header'
import { largestPortrait, portraitText } from '../../model/portrait'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { digestId } from '../../node/signatures'
import { storePortrait } from '../../protocol/file_operations'

export const servePortraits = (node: HomeNode) => {
  const { files } = node
  node.change(storePortrait, ({ picture }, { accountId }) => {
    demand(picture.length <= largestPortrait, 'The picture is too big.')
    demand(picture.length === 0 || readPictureHeader(picture) !== undefined, 'bad picture')
    files.detach(accountId, '', accountId)
    if (picture.length === 0) return
    const id = digestId(portraitText(accountId, picture))
    files.put({ id, communityId: accountId, channelId: '', accountId, belongsTo: accountId }, picture)
  })
}
