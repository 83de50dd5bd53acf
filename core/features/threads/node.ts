/** Remembers in which threads something waits for a person who has read the channel. */
import { message, threadMark } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { keepThreadMark } from '../../protocol/node_operations'
import { seenChannel } from '../messages/writing'

/** Of one person: beyond these the oldest are taken as seen. */
const mostMarks = 1000

export const serveThreadMarks = (node: HomeNode) => {
  const { rows } = node

  node.change(keepThreadMark, ({ communityId, channelId, threadId, upTo }, who) => {
    const { scope } = seenChannel(node, communityId, channelId, who)
    const id = `${scope}/${threadId}`
    if (upTo === 0) return rows.remove(who.accountId, threadMark, id)
    demand(rows.find(scope, message, threadId) !== undefined, 'no such message')
    demand(upTo <= rows.latest, 'bad message id')
    const kept = rows.stored(who.accountId, threadMark)
    const [oldest] = kept
    if (oldest && kept.length >= mostMarks) rows.remove(who.accountId, threadMark, oldest.id)
    rows.put(who.accountId, threadMark, id, { upTo })
  })
}
