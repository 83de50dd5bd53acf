/**
 * Serves read marks of channels and threads. Reading a channel also reads its threads, except for mentions of the person and
 * replies to them: these stay unread until the person opens the thread. A thread that was read less far than its channel, or
 * further, has a mark that says how far.
 */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { channelScope } from '../../model/kind'
import { threadMark } from '../../model/rows'
import type { Said } from '../../model/said'
import type { ChannelCopy } from '../../page/channel_copy'
import type { NodeClient } from '../../page/node_client'
import type { Session } from '../../page/session'
import { mentionsMe, unreadIn } from '../../page/unread'

/** Sets a thread's mark, or removes it if `upTo` is 0. Returns whether that changed anything. */
const setMark = (node: NodeClient, { community, channelId }: ChannelCopy, threadId: string, upTo: number) => {
  const id = `${channelScope(community.id, channelId)}/${threadId}`
  if ((node.copy.accountRows.get(threadMark, id)?.upTo ?? 0) === upTo) return false
  // if this can't be stored, the thread is at worst unread again after the next start
  node.decide(threadMark, id, upTo === 0 ? undefined : { upTo }).catch(() => {})
  return true
}

/** Unread mentions of the person, and replies to them, in the threads of a channel, oldest first. */
const unreadForMe = (session: Session, node: NodeClient, channel: ChannelCopy): readonly Said[] =>
  unreadIn(session, node, channel)
    .filter((said) => said.threadId !== '' && mentionsMe(session, channel, said))
    .reverse()

export const serveThreads = (table: OperationTable<Session>) => {
  table.serve(core.markRead, ({ communityId, channelId }, session) => {
    const { node, channel } = session.channel(communityId, channelId)
    const newMarks = new Map<string, number>()
    for (const { threadId, born } of unreadForMe(session, node, channel)) {
      if (!newMarks.has(threadId)) newMarks.set(threadId, born - 1)
    }
    for (const threadId of node.copy.threadMarks(channel).keys())
      if (!newMarks.has(threadId)) setMark(node, channel, threadId, 0)
    for (const [threadId, upTo] of newMarks) setMark(node, channel, threadId, upTo)
    node.markRead(channel)
  })

  table.serve(core.markThreadRead, ({ communityId, channelId, threadId }, session) => {
    const { node, channel } = session.channel(communityId, channelId)
    const newest = channel.thread(threadId).at(-1)?.born ?? 0
    // a thread that was read no further than its channel needs no mark
    const hasChanged = setMark(node, channel, threadId, newest > node.copy.readUpTo(channel) ? newest : 0)
    // the application then updates its unread counts
    if (hasChanged) session.events.emit(communityId)
  })
}
