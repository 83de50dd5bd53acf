/** Checks the connections to nodes, and measures how fast they are. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'
import { voiceOf } from '../voice/voice'

export const serveConnection = (table: OperationTable<Session>) => {
  /** Closes connections that no longer answer, and opens them again at once. */
  const check = (session: Session) => Promise.all([...session.nodes.values()].map((node) => node.check()))

  // nothing to do: a hidden window stays connected, so that it can notify the person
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
    // during a call, shows how long the person's sound takes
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
