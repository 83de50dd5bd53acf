/** Checks the connections to nodes, and measures how fast they are. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { part } from '../../../src/platform/part'
import type { Session } from '../../page/session'
import { voiceOf } from '../voice/voice'

const appWindow = part((_session: Session) => ({ isHidden: false }))

export const serveConnection = (table: OperationTable<Session>) => {
  table.serve(core.phase, ({ phase }, session) => {
    appWindow(session).isHidden = phase === 'background'
  })
  // the core needs only `phase`
  table.serve(core.pageActive, () => {})

  /**
   * While the window is in use, only connections that no longer answer are closed, and opened again at once. A hidden window
   * lets all of them go until something is needed again.
   */
  table.serve(core.reapConnections, async (_args, session) => {
    const { isHidden } = appWindow(session)
    await Promise.all([...session.nodes.values()].map((node) => (isHidden ? node.sync.rest() : node.check())))
  })

  table.serve(core.keepAlive, async ({ waitSeconds }, session) => {
    await Promise.all([...session.nodes.values()].map((node) => node.check(waitSeconds * 1000)))
    // how many new messages the application can now fetch with `newMessages`
    return session.arrivals.count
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
      // this connection sends lost packets again by itself
      lossPercent: 0,
    }
  })
}
