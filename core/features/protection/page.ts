/** Protection from strangers who come in crowds. Nothing counts them yet. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

export const serveProtection = (table: OperationTable<Session>) => {
  table.serve(core.joinSurge, () => undefined)
}
