/** Blocking and reporting people. */
import { asyncOperation } from '../operations'
import { bool, list, nothing, optional, text } from '../wire'

export const blockPerson = asyncOperation(16, { userId: text }, nothing)
export const blockedIds = asyncOperation(18, {}, list(text))
export const report = asyncOperation(
  231,
  { userId: text, communityId: optional(text), reason: text, text: text },
  nothing,
)
export const setBlocked = asyncOperation(261, { userId: text, blocked: bool }, nothing)
