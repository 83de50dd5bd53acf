/** The state of the connections, and their latency. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, f64, list, nothing, optional, record, text, u32, unused, type Value } from '../wire'

export const LatencyView = record('LatencyView', {
  heading: text, // first line of the tooltip, naming the connection
  latestMs: optional(f64), // latest round trip in milliseconds; absent: none
  averageMs: optional(f64), // average round trip in milliseconds; absent: none
  lossPercent: f64, // packet loss in percent
  unused5: unused(u32),
})
export type LatencyView = Value<typeof LatencyView>

export const NodeLatencyView = record('NodeLatencyView', {
  address: text, // the server's address
  latencyMs: optional(u32), // response time in milliseconds; absent: unreachable or not measured yet
})
export type NodeLatencyView = Value<typeof NodeLatencyView>

/** Returns the address in its normal form. Fails if it can't be that of a server; the server isn't asked. */
export const checkNode = syncOperation(40, { serverAddress: text }, text, { canFail: true })
/** Checks all connections, and returns how many new messages wait to be fetched with `newMessages`. */
export const keepAlive = asyncOperation(145, { waitSeconds: u32 }, u32)
export const latency = asyncOperation(146, { communityId: optional(text) }, LatencyView)
export const nodeLatencies = asyncOperation(187, {}, list(NodeLatencyView))
/** Whether the window is in use. The core in this repository needs only `phase`. */
export const pageActive = syncOperation(192, { active: bool }, nothing)
/** Tells the core whether the window is in "front" or in the "background". */
export const phase = syncOperation(195, { phase: text }, nothing)
/** Closes connections that no longer answer, and in the background all of them. They are opened again when needed. */
export const reapConnections = asyncOperation(221, {}, nothing)
