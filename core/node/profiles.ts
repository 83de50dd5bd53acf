/** Keeps the newest signed profile of each account, whoever sends it. */
import { officeScope } from '../model/kind'
import { activeDevices, type KnownProfile, maySucceed, type SignedProfile } from '../model/profile'
import { firstSeen, member, membership, profile, wordsSecret } from '../model/rows'
import { dayMs } from '../model/times'
import { bringProfile } from '../protocol/node_operations'
import { anybody } from './guards'
import type { HomeNode } from './home_node'
import type { Rows } from './rows'
import { demand } from './rules'
import { openProfile } from './signatures'

/** Few, because each new profile is sent to all members of all communities that the account is in. */
const profilesADay = 100

/**
 * In bytes. A new profile is copied into all of the account's communities: an altered page may list hundreds of devices, and be
 * in thousands of communities.
 */
const mostCopiedBytes = 8 * 1024 ** 2

/** In how many of somebody's communities others are looked for, since there may be thousands. */
const mostCompared = 200

/**
 * Sorts other accounts, so that those come first that were most likely created to bother this one: they share no community or
 * conversation with it here, and are new at this node. Of too many invitations or friend requests, theirs are dropped.
 */
export const leastKnownFirst = (rows: Rows, accountId: string, others: readonly string[]) => {
  const shared = rows.stored(accountId, membership).slice(0, mostCompared)
  const ranks = new Map(
    [...new Set(others)].map((id) => {
      const sharesCommunity = shared.some((community) => rows.read(community.id, member, id) !== undefined)
      return [id, { sharesCommunity, cameAt: rows.read(officeScope(id), firstSeen, '')?.at ?? 0 }]
    }),
  )
  const stranger = { sharesCommunity: false, cameAt: 0 }
  return others.toSorted((one, other) => {
    const [a, b] = [ranks.get(one) ?? stranger, ranks.get(other) ?? stranger]
    return Number(a.sharesCommunity) - Number(b.sharesCommunity) || b.cameAt - a.cameAt
  })
}

export class Profiles {
  constructor(private readonly node: HomeNode) {
    // Other people's pages send it too. As long as this node has an old profile, devices that were removed since can sign in.
    node.change(bringProfile, anybody, ({ person }) => {
      this.open(person)
    })
  }

  /**
   * Checks a profile that a page has sent, and returns the newest one of that account. It is stored only if the account has
   * signed in here before.
   */
  open(brought: SignedProfile) {
    const { id, known: offered } = openProfile(brought)
    return { id, newest: this.node.accounts.find(id) ? this.storeNewer(id, offered) : offered }
  }

  /**
   * Stores a profile if it continues the one that the node has, and returns the one that counts. Of two with the same number
   * the first one stays: the account's page then combines them.
   */
  storeNewer(id: string, offered: KnownProfile) {
    const { accounts, rows, rates } = this.node
    const known = accounts.find(id)
    const isNext =
      !known || (known.profile.number < offered.profile.number && maySucceed(known.profile, offered.profile))
    if (!isNext) return known
    const scopes = [id, ...rows.stored(id, membership).map((entered) => entered.id)]
    const { devices = [] } = known?.profile ?? {}
    // never refuse to remove a device: somebody who has stolen it could prevent that, by joining thousands of communities
    const onlyRemoves =
      offered.profile.devices.length === devices.length &&
      activeDevices(offered.profile).length < activeDevices({ devices }).length
    demand(onlyRemoves || scopes.length * offered.content.length <= mostCopiedBytes, 'too large')
    rates.demand(`${id} profiles`, profilesADay, dayMs, 'too many changes; wait a moment')
    if (!known) rows.put(officeScope(id), firstSeen, '', { at: Date.now() })
    accounts.put(id, offered)
    // also into the account's own scope: its other devices hear of a new one even if it is in no community
    for (const scope of scopes) rows.put(scope, profile, id, offered)
    // without this secret, a removed device can't open its copy of the recovery words
    for (const device of offered.profile.devices) {
      if (device.removedAt !== undefined) rows.remove(officeScope(id), wordsSecret, device.id)
    }
    this.node.dismissRemoved(id, offered.profile)
    return offered
  }
}
