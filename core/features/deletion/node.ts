/** Deletes an account at its node. It leaves all communities, but what it wrote stays there. */
import { deletedAccount, deletedScope, deletionPurpose, deletionText } from '../../model/deletion'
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
    demand(isSigned(accountKey, deletionPurpose, deletionText(accountId), signature), 'bad login signature')
    const entered = rows.stored(accountId, membership).flatMap(({ id }) => communities.find(id) ?? [])
    const [owned] = entered.filter((community) => ownedWithOthers(community, accountId))
    if (owned?.about) {
      refuse(
        `You own communities other people are in: ${owned.about.name}. Hand each one over to someone, or delete it, first.`,
      )
    }
    for (const community of entered) {
      // tells the other person in the conversation that this one can't be invited again
      if (community.about?.kind === 'direct') rows.put(community.id, declined, accountId, { reason: 'deleted' })
      people.leave(community, accountId)
    }
    for (const scope of [accountId, officeScope(accountId)]) rows.erase(scope)
    accounts.remove(accountId)
    rows.put(deletedScope, deletedAccount, accountId, { signature })
  })

  // closes the account's connections; its other devices learn of the deletion when they connect again
  node.onCommitted(deletedAccount, ({ id }) => {
    for (const connection of node.signedIn) {
      if (connection.signedIn?.accountId !== id) continue
      connection.signedIn = undefined
      connection.close()
    }
  })
}
