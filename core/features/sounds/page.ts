/** Serves the application's own sounds, and the soundboard. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'
import { equipmentOf } from '../voice/equipment'
import { soundboardOf } from './soundboard'

/**
 * Cues reach the page's one set of equipment. What setSoundCues stores decides whether playCue is
 * heard, while previewSound ignores it and brings its own volume.
 */
export const serveSounds = (table: OperationTable<Session>) => {
  table.serve(core.setSoundCues, ({ cues, volume }, session) => equipmentOf(session).cues.configure(cues, volume))
  table.serve(core.playCue, ({ cue }, session) => equipmentOf(session).cues.play(cue))
  table.serve(core.previewSound, ({ cue, volume }, session) => equipmentOf(session).cues.preview(cue, volume))

  // The view is computed anew for each request, so the remaining wait and the reason against
  // playing are those of that moment.
  table.serve(core.soundboard, (_args, session) => soundboardOf(session).view)
  table.serve(core.soundboardPlay, ({ soundId }, session) => soundboardOf(session).play(soundId))
  table.serve(core.soundboardSettings, (_args, session) => soundboardOf(session).settings())
  table.serve(core.setSoundboardSettings, (settings, session) => soundboardOf(session).change(settings))
  // Unlike the general volume in the settings, this is a factor for one person's sounds, and 1 if
  // none was set.
  table.serve(core.soundboardVolume, ({ userId }, session) => soundboardOf(session).factorOf(userId))
  table.serve(core.setSoundboardVolume, ({ userId, volume }, session) =>
    soundboardOf(session).setFactor(userId, volume),
  )
}
