/** Stores files that pages upload, and sends them to pages. */
import { mostFileBytes } from '../../model/attached'
import { ChannelRight, mayInChannel, presentRights } from '../../model/community'
import { isId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { hourMs, minuteMs } from '../../model/times'
import { copiedFileId, type StoredFile } from '../../node/files'
import { type Guard, members, type OfCommunity } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { limitStored } from '../../node/rates'
import { repeatEvery } from '../../node/repeat_every'
import { demand, refuse } from '../../node/rules'
import { lengthOf, noFile, readPiece, sealLength, storePiece } from '../../protocol/file_operations'
import { findMessage } from '../messages/writing'

const largestFile = mostFileBytes + sealLength
const filesAMinute = 60

interface OfFile extends OfCommunity {
  readonly channelId: string
  readonly fileId: string
  readonly messageId: string
}

/** Whether a file belongs to the message in `args`. Empty ids there stand for any message or channel. */
const belongsToMessage = (node: HomeNode, { communityId, channelId, belongsTo }: StoredFile, args: OfFile) =>
  args.messageId === '' ||
  (belongsTo === args.messageId && ['', channelId].includes(args.channelId)) ||
  // earlier versions stored a file of copied announcements once for all channels
  findMessage(node, channelScope(communityId, channelId), belongsTo)?.content.origin !== undefined

const whoMayLoad: Guard<OfFile, StoredFile | undefined> = (node, args, who) => {
  const { communityId, fileId, messageId } = args
  // The file of a copied announcement has an id of its own. People choose the ids of their files, so either id may lead to a
  // file of another message.
  const file = [fileId, copiedFileId(messageId, fileId)]
    .flatMap((id) => node.files.find(communityId, id) ?? [])
    .find((found) => belongsToMessage(node, found, args))
  // a portrait is stored under its account's id instead of a community's: everybody who knows the file's id can load it
  if (file?.accountId === communityId) return file
  const { community } = members(node, { communityId }, who)
  const mayRead = !file?.channelId || mayInChannel(community, file.channelId, who.accountId, ChannelRight.view)
  demand(mayRead, 'images are for members')
  return file
}

export const serveFiles = (node: HomeNode) => {
  const { changes, files, rates, uploads } = node

  node.serve(storePiece, async (args, _connection, who) => {
    const { accountId } = who
    const { communityId, channelId, fileId, size, from, piece } = args
    const stored = files.find(communityId, fileId)
    if (stored) {
      demand(stored.accountId === accountId, 'bad id')
      return stored.size
    }
    let upload = uploads.find(who, fileId)
    // the first piece of other content begins the upload again
    if (!upload || (from === 0 && !upload.beginsWith(piece))) {
      const { community } = members(node, { communityId }, who)
      const rights = presentRights(community, channelId, accountId, Date.now())
      demand((rights & ChannelRight.attach) !== 0, "you can't attach files in this channel")
      demand(isId(fileId), 'bad id')
      demand(size > sealLength && size <= largestFile, 'files are at most 5 MB')
      rates.demand(`${accountId} uploads`, filesAMinute, minuteMs, "you're uploading too fast; wait a moment")
      files.demandRoom(communityId, accountId, size)
      const file = { id: fileId, communityId, channelId, accountId, belongsTo: '', size, storedAt: Date.now() }
      upload = uploads.begin(who, file)
    }
    if (from !== upload.received) return upload.received
    limitStored(rates, accountId, piece.length)
    node.countReceived(who, piece.length)
    const content = upload.add(piece)
    if (!content) return upload.received
    uploads.end(upload)
    await changes.make(() => files.put(upload.file, content), { who })
    return content.length
  })

  node.answer(readPiece, whoMayLoad, ({ from, most }, file) => {
    if (!file) return refuse(noFile)
    return { size: file.size, piece: files.read(file, from, lengthOf(most)) }
  })

  repeatEvery(hourMs, () => files.clean())
}
