/** The life of the connections, and how quick they are. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'
import { voiceOf } from '../voice/voice'

export const serveConnection = (table: OperationTable<Session>) => {
  /** Connections that don't answer any more are given up, and made again at once. */
  const check = (session: Session) => Promise.all([...session.nodes.values()].map((node) => node.check()))

  // connections are kept whatever the window does: hidden ones go on notifying
  table.serve(core.phase, () => {})
  table.serve(core.pageActive, () => {})

  table.serve(core.reapConnections, async (_args, session) => {
    await check(session)
  })

  table.serve(core.keepAlive, async (_args, session) => {
    await check(session)
    return session.arrived.count
  })

  table.serve(core.latency, async ({ communityId }, session) => {
    const node = (communityId === undefined ? undefined : session.nodeOf(communityId)) ?? session.home
    const heading = new URL(node.copy.address).host
    // who talks wants to know how long their sound takes
    const voice = voiceOf(session).latencyTo(node)
    if (voice) return { heading, ...voice }
    const times = await node.roundTrips()
    return {
      heading,
      latestMs: times.at(-1),
      averageMs: times.length > 0 ? times.reduce((all, time) => all + time, 0) / times.length : undefined,
      lossPercent: 0,
    }
  })
}
