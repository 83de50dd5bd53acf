/** Tells a community's bots when one of its events starts. People are reminded by their own pages. */
import { u64 } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind, officeScope } from '../../model/kind'
import { minuteMs } from '../../model/times'
import type { HomeNode } from '../../node/home_node'
import { repeatEvery } from '../../node/repeat_every'
import { bots } from '../bots/bots'
import { ofChannel, ofCommunity } from './model'

const lookEveryMs = 5000
/** What began earlier while the node was off isn't news any more. */
const latestMs = 60 * minuteMs

/** When the node last looked. */
const looked = kind(151, 'node', growing({ at: field(1, u64) }))
const scope = officeScope('events')

export const tellBotsOfStarts = (node: HomeNode) => {
  const { rows, changes, communities } = node
  let kept = rows.read(scope, looked, '')?.at ?? Date.now()
  let lookedAt = Math.max(kept, Date.now() - latestMs)

  repeatEvery(lookEveryMs, () => {
    const now = Date.now()
    const { communityIds } = bots(node)
    const begun = communityIds.flatMap((communityId) => {
      const community = communities.find(communityId)
      const events = community
        ? [...community.all(ofCommunity.event).values(), ...community.all(ofChannel.event).values()]
        : []
      return events.flatMap(({ start, channelId }) =>
        start > lookedAt && start <= now ? { communityId, channelId } : [],
      )
    })
    lookedAt = now
    for (const { communityId, channelId } of begun) bots(node).eventStarts(communityId, channelId)
    // a node without bots has no reason to write
    if (communityIds.length === 0 || (begun.length === 0 && now - kept < minuteMs)) return
    kept = now
    changes.make(() => rows.put(scope, looked, '', { at: now })).catch(console.error)
  })
}
