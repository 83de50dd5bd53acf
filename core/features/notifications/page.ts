/** Notifications are the browser's: neither the system's own nor a push service stands behind them. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

export const serveNotifications = (table: OperationTable<Session>) => {
  table.serve(core.nativeNotifications, () => false)
}
