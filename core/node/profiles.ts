/** What accounts say about themselves. Of two signed profiles the newer one counts, whoever brings it. */
import { officeScope } from '../model/kind'
import { goesOn, type KnownProfile, type SignedProfile } from '../model/profile'
import { firstSeen, membership, profile, wordsSecret } from '../model/rows'
import { dayMs } from '../model/times'
import { bringProfile } from '../protocol/node_operations'
import { anybody } from './guards'
import type { HomeNode } from './home_node'
import type { Rows } from './rows'
import { openProfile } from './signatures'

/** Every member of all its communities gets each. */
const profilesADay = 100

/** Of those who leave something in somebody's full box: it goes for whoever came to the node last. Fresh accounts are free. */
export const latestComersFirst = (rows: Rows, accountIds: readonly string[]) => {
  const cameAt = new Map(accountIds.map((id) => [id, rows.read(officeScope(id), firstSeen, '')?.at ?? 0]))
  return accountIds.toSorted((one, other) => (cameAt.get(other) ?? 0) - (cameAt.get(one) ?? 0))
}

export class Profiles {
  constructor(private readonly node: HomeNode) {
    // somebody met its person, who has removed a device since that still signs in here
    node.change(bringProfile, anybody, ({ person }) => {
      this.open(person)
    })
  }

  /** The newest of somebody whom a page speaks of. Of accounts that nobody signs in to nothing is kept. */
  open(brought: SignedProfile) {
    const { id, known: offered } = openProfile(brought)
    return { id, known: this.node.accounts.find(id) ? this.take(id, offered) : offered }
  }

  /** Of two with the same number the first one stands, and of two that part: their person's page makes one of them. */
  take(id: string, offered: KnownProfile) {
    const { accounts, rows, rates } = this.node
    const known = accounts.find(id)
    const isNext = !known || (known.profile.number < offered.profile.number && goesOn(known.profile, offered.profile))
    if (!isNext) return known
    rates.demand(`${id} profiles`, profilesADay, dayMs, 'too many changes; wait a moment')
    if (!known) rows.put(officeScope(id), firstSeen, '', { at: Date.now() })
    accounts.put(id, offered)
    for (const { id: communityId } of rows.stored(id, membership)) rows.put(communityId, profile, id, offered)
    for (const device of offered.profile.devices) {
      if (device.removedAt !== undefined) rows.remove(officeScope(id), wordsSecret, device.id)
    }
    this.node.dismissRemoved(id, offered.profile)
    return offered
  }
}
