/** Stores how far people have read a thread, if that isn't as far as they have read its channel. */
import { message, threadMark } from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import { whoSeesChannel } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'

/** Limit for one account. Beyond this the oldest marks go, and their threads count as read. */
const mostMarks = 1000

export const serveThreads = (node: HomeNode) => {
  const { rows } = node

  const check = (id: string, mark: { readonly upTo: number } | undefined, who: SignedIn) => {
    if (!mark) return
    const [communityId = '', channelId = '', threadId = ''] = id.split('/')
    const { scope } = whoSeesChannel(node, { communityId, channelId }, who)
    demand(id === `${scope}/${threadId}`, 'bad id')
    demand(rows.find(scope, message, threadId) !== undefined, 'no such message')
    demand(mark.upTo <= rows.latest, 'bad message id')
  }
  node.decisions.accept(threadMark, mostMarks, check, { oldestGoes: true })
}
