/** Calls, ringing and the life of connections. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, nothing, text, u32 } from '../wire'

export const callAnswer = asyncOperation(
  25,
  { conversationId: text, channelId: text, callId: text, answer: text },
  nothing,
)
export const callReadiness = asyncOperation(26, { conversationId: text }, text)
export const keepAlive = asyncOperation(145, { waitSeconds: u32 }, u32)
export const pageActive = syncOperation(192, { active: bool }, nothing)
export const phase = syncOperation(195, { phase: text }, nothing)
export const reapConnections = asyncOperation(221, {}, nothing)
export const ringDurationMs = syncOperation(238, {}, u32)
export const ringStart = syncOperation(239, {}, nothing)
export const ringStop = syncOperation(240, {}, nothing)
export const startCall = asyncOperation(301, { conversationId: text, channelId: text }, text)
