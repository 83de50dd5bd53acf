/** Erases an account: it leaves all communities, and what it wrote stays with the people there. */
import { deletedAccount, deletedScope, deletionOf, deletionPurpose } from '../../model/deletion'
import { officeScope } from '../../model/kind'
import { membership } from '../../model/rows'
import { anybody } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand, refuse } from '../../node/rules'
import { isSigned } from '../../node/signatures'
import { eraseAccount } from '../../protocol/deletion_operations'
import { declined } from '../conversations/model'
import { ownedWithOthers } from './model'

export const serveDeletion = (node: HomeNode) => {
  const { rows, communities, people, accounts } = node

  node.remove(eraseAccount, anybody, ({ signature }, { accountId }) => {
    const { accountKey } = accounts.find(accountId)?.profile ?? refuse('unknown account')
    demand(isSigned(accountKey, deletionPurpose, deletionOf(accountId), signature), 'bad login signature')
    const entered = rows.stored(accountId, membership).flatMap(({ id }) => communities.find(id) ?? [])
    const [owned] = entered.filter((community) => ownedWithOthers(community, accountId))
    if (owned?.about) {
      refuse(
        `You own communities other people are in: ${owned.about.name}. Hand each one over to someone, or delete it, first.`,
      )
    }
    for (const community of entered) {
      // the other one of two learns that nobody can be asked back
      if (community.about?.kind === 'direct') rows.put(community.id, declined, accountId, { reason: 'deleted' })
      people.leave(community, accountId)
    }
    for (const scope of [accountId, officeScope(accountId)]) rows.erase(scope)
    accounts.remove(accountId)
    rows.put(deletedScope, deletedAccount, accountId, { signature })
  })

  // its other devices learn it when they come back
  node.onCommitted(deletedAccount, ({ id }) => {
    for (const connection of node.present) {
      if (connection.signedIn?.accountId !== id) continue
      connection.signedIn = undefined
      connection.close()
    }
  })
}
