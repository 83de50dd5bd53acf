/** Voice channels. Nobody talks in them yet. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

export const serveVoice = (table: OperationTable<Session>) => {
  table.serve(core.voiceLeave, () => {})
  table.serve(core.voiceLevels, () => [])
  table.serve(core.voiceRooms, () => [])
}
