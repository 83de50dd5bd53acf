/** What the pages and a home node say to each other beyond the core's own operations. */
import { remoteOperation } from '../src/core_bridge/link'
import { bytes, optional, text } from '../src/core_bridge/wire'
import { SignedProfile } from './profile'

/** First thing on every connection: the node's challenge, which the device then signs together with the node's address. */
export const hello = remoteOperation(1001, 'hello', {}, bytes)

export const signInPurpose = (address: string) => `velwyn sign-in ${address}`

/**
 * Signs a device in and leaves its account's newest profile; an account that the node has never seen is taken in. The
 * answer is the node's profile of the account where that is newer.
 */
export const signIn = remoteOperation(
  1002,
  'signIn',
  { profile: SignedProfile, deviceId: text, signature: bytes },
  optional(SignedProfile),
)

/** The profile of an account at home here, for restoring it from its words. */
export const findProfile = remoteOperation(1003, 'findProfile', { accountId: text }, optional(SignedProfile))
