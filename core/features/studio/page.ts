/** Serves the studio: its picture, sources, setups and hotkeys. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'
import { studioCameras } from './cameras'
import { studioOf } from './studio'

/** Stands for any screen or window: the person chooses the real one in the browser's picker. */
const any = (kind: core.StreamSourceView['kind']): core.StreamSourceView => ({
  sourceId: `${kind}:1`,
  kind,
  title: '',
  screenNumber: 0,
  width: 0,
  height: 0,
  isGame: false,
})

/**
 * The handle of a preview's texture identifies it: closing needs the same one that opened it.
 */
const servePicture = (table: OperationTable<Session>) => {
  table.serve(core.studioPreview, async ({ engineHandle }, session) => {
    // Resolves when the first attempt to open the camera is over, or early if the preview was
    // closed meanwhile.
    await studioOf(session).preview(engineHandle)
    return engineHandle
  })
  table.serve(core.studioClosePreview, ({ engineHandle }, session) => studioOf(session).closePreview(engineHandle))
  table.serve(core.studioStatus, (_args, session) => studioOf(session).status)
  // Answers with the corrected place, which can differ from the wish: a size of 3 becomes 0.5.
  // Without `snapsToCorner`, a camera that is being dragged isn't pulled into a corner.
  table.serve(core.studioSetPlace, ({ place, snapsToCorner }, session) =>
    studioOf(session).setPlace(place, snapsToCorner),
  )
  table.serve(core.studioSetFraming, ({ framing }, session) => studioOf(session).setFraming(framing))
}

const serveSources = (table: OperationTable<Session>) => {
  // The part before the colon decides what the picker is asked for: a window, or else a whole
  // screen.
  table.serve(core.streamSources, () => [any('screen'), any('window')])
  // Gives a picture only of the source that is captured now, so there is none before the person
  // has chosen one.
  table.serve(core.streamThumbnail, ({ sourceId }, session) => studioOf(session).thumbnail(sourceId))
  table.serve(core.studioCameras, () => studioCameras())
  // A camera that fails to open doesn't reject this call. The reason appears as `cameraProblem` in
  // the status.
  table.serve(core.studioSetCamera, ({ cameraId, width, height }, session) =>
    studioOf(session).setCamera(cameraId, width, height),
  )
}

const serveSetups = (table: OperationTable<Session>) => {
  // a setup can't open its screen or window again by itself: the person has to choose it
  table.serve(core.streamRestoreLimited, () => true)
  table.serve(core.studioApplySetup, ({ setupId }, session) => studioOf(session).applySetup(setupId))
  // Saving and updating go through the studio, which also remembers what is captured, so that
  // applying the setup can do without the picker. Renaming, moving and deleting change only the
  // stored list.
  table.serve(core.studioSaveSetup, ({ name }, session) => studioOf(session).saveSetup(name))
  table.serve(core.studioUpdateSetup, ({ setupId }, session) => studioOf(session).updateSetup(setupId))
  table.serve(core.studioRenameSetup, ({ setupId, name }, session) => studioOf(session).setups.rename(setupId, name))
  table.serve(core.studioMoveSetup, ({ setupId, position }, session) =>
    studioOf(session).setups.move(setupId, position),
  )
  table.serve(core.studioDeleteSetup, ({ setupId }, session) => studioOf(session).setups.delete(setupId))
}

export const serveStudio = (table: OperationTable<Session>) => {
  table.serve(core.studioLoad, (_args, session) => studioOf(session).view())
  // An empty key removes the action's binding. A key that is taken rejects the call.
  table.serve(core.studioSetHotkey, (bound, session) => studioOf(session).hotkeys.bind(bound))
  servePicture(table)
  serveSources(table)
  serveSetups(table)
}
