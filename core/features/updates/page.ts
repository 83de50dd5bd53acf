/** Newer versions come with the checkout, so none is ever offered. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

export const serveUpdates = (table: OperationTable<Session>) => {
  table.serve(core.checkUpdate, () => undefined)
}
