/** Loads a community's own files, such as its picture. They aren't encrypted: the node can read them. */
import type { CommunityPlace, Session } from '../../page/session'
import { download } from '../../page/transfers'
import { readPiece } from '../../protocol/file_operations'

const noMessage = { channelId: '', messageId: '' }

export const fetchCommunityFile = async (
  { fileCache }: Session,
  { node, community }: CommunityPlace,
  fileId: string,
) => {
  const name = `${community.id}.${fileId}`
  const cached = await fileCache.get('icon', name)
  if (cached) return cached
  const content = await download((from, most) =>
    node.ask(readPiece, { communityId: community.id, fileId, ...noMessage, from, most }),
  )
  await fileCache.put('icon', name, content).catch(() => {})
  return content
}
