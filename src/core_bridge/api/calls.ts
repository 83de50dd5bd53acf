/** Calls in conversations: ringing, answering, and the messages that a call leaves there. */
import { asyncOperation, syncOperation } from '../operations'
import { nothing, text, u32 } from '../wire'

/** `answer` is "accept", "decline" or "busy", or "cancel" from the caller. */
export const callAnswer = asyncOperation(
  25,
  { conversationId: text, channelId: text, callId: text, answer: text },
  nothing,
)
/**
 * "ready", "alone" if there is nobody to call, or "old_app" and "old_node" if the others or the node need an update first. The
 * core in this repository never answers the last two.
 */
export const callReadiness = asyncOperation(26, { conversationId: text }, text)
/** Writes the message that a call was missed. Versions that don't know such messages show `text`. */
export const postText = asyncOperation(209, { communityId: text, channelId: text, callId: text, text: text }, nothing)
export const ringDurationMs = syncOperation(238, {}, u32)
export const ringStart = syncOperation(239, {}, nothing)
export const ringStop = syncOperation(240, {}, nothing)
/** Returns the call's id. */
export const startCall = asyncOperation(301, { conversationId: text, channelId: text }, text)
