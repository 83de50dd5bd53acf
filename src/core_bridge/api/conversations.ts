/** Conversations between people, outside communities. */
import { asyncOperation } from '../operations'
import { list, nothing, oneOf, record, text, unused, type Value } from '../wire'

/**
 * Why an invited person or bot isn't in a conversation: the bot takes no direct messages or is busy, or the account is deleted.
 */
export const DeclineReason = oneOf('', 'no_dms', 'busy', 'deleted')

export const DeclinedView = record('DeclinedView', {
  id: text, // the person's id
  name: text, // the person's name
  reason: DeclineReason,
})
export type DeclinedView = Value<typeof DeclinedView>

export const ConversationView = record('ConversationView', {
  conversationId: text, // works as a `communityId` too
  unused2: unused(text),
})
export type ConversationView = Value<typeof ConversationView>

export const closeConversation = asyncOperation(48, { conversationId: text }, nothing)
export const dismissDeclined = asyncOperation(75, { conversationId: text }, nothing)
export const messageMember = asyncOperation(173, { communityId: text, userId: text }, ConversationView)
/** For anybody whom the account knows. `userId` may also be the address of somebody else. */
export const messagePeer = asyncOperation(174, { userId: text }, ConversationView)
export const startConversation = asyncOperation(302, { addresses: list(text), name: text }, ConversationView)
