/**
 * Handing a community over: it belongs to its founder, until the owner signs it over to another member, and so on.
 *
 * A node that was restored from a backup has forgotten the latest handovers. It takes the former owner for the owner again, who
 * may now give the community to somebody else. When a member's page brings the forgotten handovers (`page/handovers.ts`), the
 * node recognises them by the mark that it puts on each one that it accepts. Of two handovers by the same owner the earlier one
 * counts.
 */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { encode, list } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { sameBytes } from '../../model/keys'
import { handoversScope, officeScope } from '../../model/kind'
import { type About, about, ban, founderOf, Handover, handoverSecret, logEntry, member } from '../../model/rows'
import { dayMs, hourMs } from '../../model/times'
import { evenStrangers, members } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand, refuse } from '../../node/rules'
import { openProfile, ownerOf } from '../../node/signatures'
import { bringHandovers, handOver } from '../../protocol/moving_operations'

const none = new Uint8Array()

const handoversADay = 10
/** Limited, because checking their signatures takes time. */
export const mostHandovers = 500
const broughtAnHour = 100
/** How many of the log's latest entries are read to find those whom a former owner has removed. */
const mostRead = 10_000

/** Whether handovers begin with earlier ones. Former owners can sign others in their place, so the signatures are compared. */
export const beginWith = (handovers: readonly Handover[], earlier: readonly Handover[]) =>
  earlier.every(({ signature }, i) => sameBytes(signature, handovers[i]?.signature ?? none))

/**
 * Whether `handovers` are those that this node knows, and at least one more. A former owner can only sign others in place of
 * known ones, which fails here. The signatures have to be checked with `ownerOf`.
 */
export const hasNewHandovers = (
  { accounts }: HomeNode,
  { ownerId, handovers: before, keptBy }: About,
  handovers: readonly Handover[],
) => {
  const next = handovers[before.length]
  if (!next || !beginWith(handovers, before)) return false
  // somebody with a removed device of the owner mustn't get a community that is in use here
  const devices = accounts.find(ownerId)?.profile.devices ?? []
  const isKeptHere = keptBy === ''
  return !isKeptHere || devices.some(({ id, removedAt }) => id === next.device && removedAt === undefined)
}

/** Marks the handovers that this node accepts, and recognises them by that. */
export const markedHandovers = part(({ rows, changes }: HomeNode) => {
  const stored = rows.read(handoversScope, handoverSecret, '')
  const { secret } = stored ?? { secret: randomBytes(32) }
  // at the node's first start, so that every backup contains the secret
  if (!stored) changes.make(() => rows.put(handoversScope, handoverSecret, '', { secret })).catch(console.error)

  /** The mark for the last handover. It is made of all handovers, so that none of them can be changed. */
  const markOf = (communityId: string, handovers: readonly Handover[]) => {
    const unmarked = handovers.map((one, i) => (i === handovers.length - 1 ? { ...one, mark: none } : one))
    return createHmac('sha256', secret)
      .update(communityId)
      .update(encode(list(Handover), unmarked))
      .digest()
  }

  /** Whether this node has accepted these handovers before: nobody else can make its mark. */
  const wereAccepted = (communityId: string, handovers: readonly Handover[]) => {
    const { mark = none } = handovers.at(-1) ?? {}
    const expected = markOf(communityId, handovers)
    return mark.length === expected.length && timingSafeEqual(mark, expected)
  }

  /** Adds new handovers to the known ones. They count from now on, whatever time they name. */
  const withNew = (
    communityId: string,
    { handovers }: Pick<About, 'handovers'>,
    added: readonly Pick<Handover, 'to' | 'device' | 'signature'>[],
  ) => {
    const at = Date.now()
    const all = [...handovers, ...added.map((one) => ({ ...one, at, mark: none }))]
    return all.map((one, i) => (i === all.length - 1 ? { ...one, mark: markOf(communityId, all) } : one))
  }

  return { withNew, wereAccepted }
})

export const serveHandovers = (node: HomeNode) => {
  const { rows, people, accounts, rates } = node
  const { withNew, wereAccepted } = markedHandovers(node)

  const accept = (communityId: string, known: About, handovers: readonly Handover[]) => {
    // by pausing them again and again, a former owner could keep the community
    node.communities.resumeChanges(communityId)
    const formerOwnerId = handovers.at(-2)?.to ?? founderOf(known)
    const ownerId = handovers.at(-1)?.to ?? founderOf(known)
    rows.put(communityId, about, communityId, { ...known, ownerId, handovers })
    node.log(communityId, formerOwnerId, { action: 'owner', memberId: ownerId })
  }

  node.change(handOver, members, ({ userId, signature }, { community }, who) => {
    demand(community.isOwner(who.accountId))
    // a bot couldn't hand the community on to anybody else
    demand(community.get(member, userId)?.botKind === '', 'not a member')
    // all handovers move with the community, and nodes accept only a limited number: with too many it could never move
    rates.demand(`${community.id} is handed over`, handoversADay, dayMs, 'too many changes; wait a moment')
    const known = community.about ?? refuse('unknown community')
    const handovers = withNew(community.id, known, [{ to: userId, device: who.deviceId, signature }])
    // other nodes check the signatures too: with a bad one the community couldn't move
    demand(ownerOf(community.id, { ...known, handovers }, (id) => accounts.find(id)) === userId)
    accept(community.id, known, handovers)
  })

  /** Lets in again whom these people have removed since the node was restored. */
  const undoRemovals = (communityId: string, by: ReadonlySet<string>) => {
    const removed = new Set<string>()
    let readCount = 0
    for (const { action, actorId, memberId, at } of rows.newestFirst(officeScope(communityId), logEntry)) {
      // a former owner may have added millions of entries, by moving the community away and back
      if (++readCount > mostRead) break
      if (at >= node.past.restoredAt && by.has(actorId) && ['kick', 'ban'].includes(action)) removed.add(memberId)
    }
    for (const memberId of removed) {
      rows.remove(officeScope(communityId), ban, memberId)
      people.join(communityId, memberId)
    }
  }

  /**
   * Accepts handovers once more that this node had accepted before it was restored, and undoes what the former owner has done
   * since. `firstLost` is the index of the first handover that the node has forgotten.
   */
  const acceptAgain = (communityId: string, known: About, handovers: readonly Handover[], firstLost: number) => {
    // the former owner may have moved the community away: it is here again
    people.open(communityId, known)
    accept(communityId, { ...known, keptBy: '', isComing: false }, handovers)
    const former = handovers[firstLost - 1]?.to ?? founderOf(known)
    undoRemovals(communityId, new Set([former, ...known.handovers.slice(firstLost).map(({ to }) => to)]))
  }

  node.change(bringHandovers, evenStrangers, ({ handovers, profiles }, { communityId, community }, { accountId }) => {
    const known = community?.about
    if (known?.kind !== 'community') return
    const mostOwners = mostHandovers + 1
    demand(handovers.length <= mostHandovers && profiles.length <= mostOwners, 'too large')
    const firstLost = handovers.findIndex(
      ({ signature }, i) => !sameBytes(signature, known.handovers[i]?.signature ?? none),
    )
    const lost = handovers[firstLost]
    // the former owner may have made another one in its place since
    const isEarlier = lost && lost.at < (known.handovers[firstLost]?.at ?? Number.POSITIVE_INFINITY)
    if (isEarlier && wereAccepted(communityId, handovers)) {
      acceptAgain(communityId, known, handovers, firstLost)
    } else if (!known.keptBy && handovers.at(-1)?.to === accountId && hasNewHandovers(node, known, handovers)) {
      // this node was restored from before the community moved away, and the new node has accepted these
      rates.demand(`${accountId} brings handovers`, broughtAnHour, hourMs, 'too many changes; wait a moment')
      const owners = new Map(profiles.map(openProfile).map((opened) => [opened.id, opened.known]))
      const all = withNew(communityId, known, handovers.slice(known.handovers.length))
      demand(ownerOf(communityId, { ...known, handovers: all }, (id) => owners.get(id)) === accountId)
      accept(communityId, known, all)
    }
    // the former owner may have removed or banned the present one
    const { ownerId, keptBy } = community?.about ?? known
    if (ownerId !== accountId || keptBy || community?.get(member, accountId)) return
    rows.remove(officeScope(communityId), ban, accountId)
    people.join(communityId, accountId)
  })
}
