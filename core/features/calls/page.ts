/** Calling people in a conversation. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'
import { callsOf, ringMs } from './calls'

/**
 * The handlers hold no state. The latest call and the running ringtone live in the `Calls` object
 * that `callsOf` gives for the session.
 */
export const serveCalls = (table: OperationTable<Session>) => {
  table.serve(core.callReadiness, ({ conversationId }, session) => callsOf(session).readiness(conversationId))
  table.serve(core.startCall, ({ conversationId, channelId }, session) =>
    callsOf(session).start(conversationId, channelId),
  )
  table.serve(core.callAnswer, ({ conversationId, channelId, callId, answer }, session) =>
    callsOf(session).answer(conversationId, channelId, callId, answer),
  )
  // The same 30 seconds after which `Calls` drops its prepared message about a missed call, so a
  // screen should take the duration from here.
  table.serve(core.ringDurationMs, () => ringMs)
  table.serve(core.ringStart, (_args, session) => callsOf(session).ring())
  table.serve(core.ringStop, (_args, session) => callsOf(session).stopRinging())
}
