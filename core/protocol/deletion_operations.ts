/** What pages ask nodes when an account is deleted. */
import { bytes, nothing, optional, text } from '../../src/core_bridge/wire'
import { field } from '../model/growing'
import { nodeOperation } from './node_operation'

/** Erases the account at a node. */
export const eraseAccount = nodeOperation(1801, 'eraseAccount', { signature: field(1, bytes) }, nothing)

/**
 * The signature with which an account was deleted. Its other devices ask for it without being signed in, since they can't sign
 * in any more.
 */
export const findDeletion = nodeOperation(1802, 'findDeletion', { accountId: field(1, text) }, optional(bytes))

/** The refusal for devices of a deleted account. */
export const accountDeleted = 'this account was deleted'
