/** Notifications come from the browser. There are no native ones, and no push service. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

export const serveNotifications = (table: OperationTable<Session>) => {
  table.serve(core.nativeNotifications, () => false)
}
