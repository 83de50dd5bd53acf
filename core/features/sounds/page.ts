/** The application's short sounds. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'
import { equipmentOf } from '../voice/equipment'

export const serveSounds = (table: OperationTable<Session>) => {
  table.serve(core.setSoundCues, ({ cues, volume }, session) => equipmentOf(session).cues.configure(cues, volume))
  table.serve(core.playCue, ({ cue }, session) => equipmentOf(session).cues.play(cue))
  table.serve(core.previewSound, ({ cue, volume }, session) => equipmentOf(session).cues.preview(cue, volume))
}
