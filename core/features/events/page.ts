/** Events and their reminders. There are none yet. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

export const serveEvents = (table: OperationTable<Session>) => {
  table.serve(core.scheduledEvents, () => [])
  table.serve(core.dueReminders, () => [])
}
