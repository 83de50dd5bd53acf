/** Tells a community's bots when one of its events starts. People are reminded by their own pages. */
import { u64 } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind, officeScope } from '../../model/kind'
import { minuteMs } from '../../model/times'
import type { HomeNode } from '../../node/home_node'
import { repeatEvery } from '../../node/repeat_every'
import { bots } from '../bots/bots'
import { ofChannel, ofCommunity } from './model'

const checkEveryMs = 5000
/** After a long time offline the node doesn't tell bots of events that began earlier than this. */
const longestCatchUpMs = 60 * minuteMs

/** Up to when bots were told of starts. The node continues from there after a restart. */
const checkedUpTo = kind(151, 'node', growing({ at: field(1, u64) }))
const scope = officeScope('events')

export const tellBotsOfStarts = (node: HomeNode) => {
  const { rows, changes, communities } = node
  let storedAt = rows.read(scope, checkedUpTo, '')?.at ?? Date.now()
  let checkedAt = Math.max(storedAt, Date.now() - longestCatchUpMs)

  repeatEvery(checkEveryMs, () => {
    const now = Date.now()
    const { communityIds } = bots(node)
    const begun = communityIds.flatMap((communityId) => {
      const community = communities.find(communityId)
      // an event in a voice channel is a row of that channel
      const events = community
        ? [...community.all(ofCommunity.event).values(), ...community.all(ofChannel.event).values()]
        : []
      return events.flatMap(({ start, channelId }) =>
        start > checkedAt && start <= now ? { communityId, channelId } : [],
      )
    })
    checkedAt = now
    for (const { communityId, channelId } of begun) bots(node).eventStarts(communityId, channelId)
    // nothing to store without bots; if no event has begun, storing once a minute is enough
    if (communityIds.length === 0 || (begun.length === 0 && now - storedAt < minuteMs)) return
    storedAt = now
    changes.make(() => rows.put(scope, checkedUpTo, '', { at: now })).catch(console.error)
  })
}
