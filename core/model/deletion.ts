/** The deletion of an account. It is signed with the account's own key, so that no node can invent one. */
import { bytes } from '../../src/core_bridge/wire'
import { field, growing } from './growing'
import { kind, officeScope } from './kind'

export const deletionPurpose = 'velwyn account deletion'
export const deletionText = (accountId: string) => new TextEncoder().encode(accountId)

/** Deleted accounts, by id. Nobody can sign in to them any more. */
export const deletedScope = officeScope('deleted')
export const deletedAccount = kind(150, 'node', growing({ signature: field(1, bytes) }))
