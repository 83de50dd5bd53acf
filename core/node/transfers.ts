/** Takes files from the pages and gives them out. A file on its way is in memory: whatever cuts it off, nothing of it stays. */

import { pieceLength, readPiece, sealLength, storePiece } from '../file_operations'
import { isId } from '../ids'
import { ChannelRight, mayInChannel, presentRights } from '../rights'
import type { Connection } from './connection'
import type { HomeNode } from './home_node'
import { Rates } from './rates'
import { demand, ownCommunity, refuse } from './rules'

const largestFile = 5 * 1024 ** 2 + sealLength
const filesAMinute = 60
const piecesADay = 1024 ** 3 / pieceLength
const hourMs = 3600_000

interface Upload {
  readonly fileId: string
  readonly size: number
  readonly pieces: Uint8Array[]
  received: number
}

export const serveTransfers = (node: HomeNode) => {
  const { communities, changes, files, settings } = node
  const rates = new Rates()
  /** A page sends one file after the other. */
  const uploads = new WeakMap<Connection, Upload>()

  node.serve(storePiece, async (asked, connection, { accountId }) => {
    const { communityId, channelId, fileId, size, from, piece } = asked
    const stored = files.find(fileId)
    if (stored) {
      demand(stored.accountId === accountId, 'bad id')
      return stored.size
    }
    let upload = uploads.get(connection)
    if (from === 0 || upload?.fileId !== fileId) {
      const community = ownCommunity(communities, communityId, { accountId })
      const needed = ChannelRight.attach | ChannelRight.send
      const rights = presentRights(community, channelId, accountId, Date.now())
      demand((rights & needed) === needed, "you can't attach files in this channel")
      demand(isId(fileId), 'bad id')
      demand(size > sealLength && size <= largestFile, 'files are at most 5 MB')
      demand(
        !settings.limitsPace || rates.allow(accountId, filesAMinute, 60_000),
        "you're uploading too fast; wait a moment",
      )
      files.demandRoom(communityId, size)
      upload = { fileId, size, pieces: [], received: 0 }
      uploads.set(connection, upload)
    }
    if (from !== upload.received) return upload.received
    demand(piece.length === Math.min(pieceLength, upload.size - from), 'bad file reference')
    demand(
      !settings.limitsPace || rates.allow(`${accountId} today`, piecesADay, 24 * hourMs),
      "you've uploaded too much today; try again later",
    )
    upload.pieces.push(piece)
    upload.received += piece.length
    if (upload.received < upload.size) return upload.received
    uploads.delete(connection)
    const content = Buffer.concat(upload.pieces)
    await changes.make(() => files.put({ id: fileId, communityId, channelId, accountId, belongsTo: '' }, content))
    return upload.size
  })

  node.serve(readPiece, ({ fileId, from }, _connection, { accountId }) => {
    const file = files.find(fileId) ?? refuse('That file is no longer there.')
    const answer = () => ({ size: file.size, piece: files.read(fileId, from, pieceLength) })
    // people's own pictures are for everybody who knows of them
    if (file.communityId === file.accountId) return answer()
    const community = ownCommunity(communities, file.communityId, { accountId })
    const mayRead = file.channelId === '' || mayInChannel(community, file.channelId, accountId, ChannelRight.view)
    demand(mayRead, 'images are for members')
    return answer()
  })

  files.clean()
  setInterval(() => files.clean(), hourMs).unref()
}
