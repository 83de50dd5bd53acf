/** What pages and nodes say to each other when an account ends. */
import { bytes, nothing, optional, text } from '../../src/core_bridge/wire'
import { field } from '../model/growing'
import { nodeOperation } from './node_operation'

/** Erases the account at a node. */
export const eraseAccount = nodeOperation(1801, 'eraseAccount', { signature: field(1, bytes) }, nothing)

/** The signature with which an account was deleted, for its other devices; they aren't signed in. */
export const findDeletion = nodeOperation(1802, 'findDeletion', { accountId: field(1, text) }, optional(bytes))

/** How a device learns that its account is no more. */
export const accountDeleted = 'this account was deleted'
