/** People: who is there, whom the user doesn't want to hear from, and what the user is shown as. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { chosenStatus } from '../../rows'
import type { Session } from '../session'

export const servePeople = (table: OperationTable<Session>) => {
  table.serve(core.statuses, (_args, session) => session.presence.statuses)
  table.serve(core.statusOwn, (_args, session) => session.home.copy.own.get(chosenStatus, '')?.status ?? 'online')

  /** Every node tells its own communities. */
  table.serve(core.setStatus, async (args, session) => {
    await Promise.all([...session.nodes.values()].map((node) => node.change(core.setStatus, args)))
  })
  table.serve(core.setIdle, async (args, session) => {
    await Promise.all([...session.nodes.values()].map((node) => node.change(core.setIdle, args)))
  })

  table.serve(core.setBlocked, (args, session) => session.home.change(core.setBlocked, args))
  table.serve(core.blockPerson, ({ userId }, session) =>
    session.home.change(core.setBlocked, { userId, blocked: true }),
  )
}
