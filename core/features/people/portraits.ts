/** Stores people's portraits and banners. Every node that an account uses has a copy. */
import { readPictureHeader } from '../../../src/platform/picture_header'
import { largestOwnPicture, ownPictures, ownPictureText } from '../../model/portrait'
import { anybody } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { digestId } from '../../node/signatures'
import { storeOwnPicture } from '../../protocol/file_operations'

export const servePortraits = (node: HomeNode) => {
  const { files } = node
  for (const which of ownPictures) {
    node.change(storeOwnPicture[which], anybody, ({ picture }, { accountId }) => {
      demand(picture.length <= largestOwnPicture[which], 'The picture is too big.')
      demand(picture.length === 0 || readPictureHeader(picture) !== undefined, 'bad picture')
      // stored like a file of a community, with the account in its place
      const belongsTo = which === 'portrait' ? accountId : which
      files.removeAttached(accountId, '', belongsTo)
      if (picture.length === 0) return
      const id = digestId(ownPictureText(which, accountId, picture))
      files.put({ id, communityId: accountId, channelId: '', accountId, belongsTo }, picture)
    })
  }
}
