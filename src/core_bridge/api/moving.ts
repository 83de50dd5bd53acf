/** Moving a community to another server. */
import { asyncOperation } from '../operations'
import { nothing, text } from '../wire'

export const moveCommunity = asyncOperation(181, { communityId: text, serverAddress: text }, nothing)
