/** Calls. Nobody calls yet. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

export const serveCalls = (table: OperationTable<Session>) => {
  table.serve(core.ringStop, () => {})
}
