/** Keeps the newest signed profile of each account, whoever sends it. */
import { officeScope } from '../model/kind'
import { type KnownProfile, maySucceed, type SignedProfile } from '../model/profile'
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

/** In bytes, in all communities together: an altered page may list hundreds of devices, and be in thousands of communities. */
const mostSpread = 8 * 1024 ** 2

/** In how many of somebody's communities others are looked for, since there may be thousands. */
const mostCompared = 200

/**
 * Sorts accounts by how well somebody may know them. First come those who share no community or conversation here with the
 * person, and of these the newest at this node. If somebody has too many invitations or friend requests, those of the first are
 * dropped: they are the likeliest to be accounts that were created to send them.
 */
export const leastKnownFirst = (rows: Rows, accountId: string, others: readonly string[]) => {
  const shared = rows.stored(accountId, membership).slice(0, mostCompared)
  const ranks = new Map(
    [...new Set(others)].map((id) => {
      const isNear = shared.some((community) => rows.read(community.id, member, id) !== undefined)
      return [id, { isNear: isNear ? 1 : 0, cameAt: rows.read(officeScope(id), firstSeen, '')?.at ?? 0 }]
    }),
  )
  const stranger = { isNear: 0, cameAt: 0 }
  return others.toSorted((one, other) => {
    const [a, b] = [ranks.get(one) ?? stranger, ranks.get(other) ?? stranger]
    return a.isNear - b.isNear || b.cameAt - a.cameAt
  })
}

export class Profiles {
  constructor(private readonly node: HomeNode) {
    // sent by people who know a newer profile, in which a device is removed that can still sign in here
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
    return { id, known: this.node.accounts.find(id) ? this.storeNewer(id, offered) : offered }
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
    demand(scopes.length * offered.content.length <= mostSpread, 'too large')
    rates.demand(`${id} profiles`, profilesADay, dayMs, 'too many changes; wait a moment')
    if (!known) rows.put(officeScope(id), firstSeen, '', { at: Date.now() })
    accounts.put(id, offered)
    // also into the account's own scope: its other devices hear of a new one even if it is in no community
    for (const scope of scopes) rows.put(scope, profile, id, offered)
    for (const device of offered.profile.devices) {
      if (device.removedAt !== undefined) rows.remove(officeScope(id), wordsSecret, device.id)
    }
    this.node.dismissRemoved(id, offered.profile)
    return offered
  }
}
