/** The end of an account: its own key signs it, so no node can claim it. */
import { bytes } from '../../src/core_bridge/wire'
import { field, growing } from './growing'
import { kind, officeScope } from './kind'

export const deletionPurpose = 'velwyn account deletion'
export const deletionOf = (accountId: string) => new TextEncoder().encode(accountId)

/** What opened the account opens nothing here any more. The row is named after it and lies in a scope of its own. */
export const deletedScope = officeScope('deleted')
export const deletedAccount = kind(150, 'node', growing({ signature: field(1, bytes) }))
