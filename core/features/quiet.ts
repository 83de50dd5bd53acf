/** What the application asks from its first second on and nothing stands behind yet: the empty answers that are true. */
import * as core from '../../src/core_bridge/core'
import type { OperationTable } from '../../src/core_bridge/serve'
import type { Session } from '../page/session'

export const serveQuiet = (table: OperationTable<Session>) => {
  // the nodes keep their connections whatever the window does: hidden ones go on notifying
  table.serve(core.phase, () => {})
  table.serve(core.pageActive, () => {})

  // everything is complete as it arrives
  table.serve(core.cleanUp, () => 0)
  table.serve(core.dataChanged, () => false)
  table.serve(core.lazyLines, () => false)
  table.serve(core.ensureCommunity, () => false)

  // nobody calls, talks, plays, meets or is befriended
  table.serve(core.ringStop, () => {})
  table.serve(core.voiceLeave, () => {})
  table.serve(core.voiceLevels, () => [])
  table.serve(core.voiceRooms, () => [])
  table.serve(core.scheduledEvents, () => [])
  table.serve(core.dueReminders, () => [])
  table.serve(core.friends, () => [])
  table.serve(core.friendNews, () => [])
  table.serve(core.botCommands, () => [])
  table.serve(core.joinSurge, () => undefined)

  // updates come with the checkout, the system's clock of idleness isn't read
  table.serve(core.checkUpdate, () => undefined)
  table.serve(core.nativeNotifications, () => false)
  table.serve(core.systemIdleMs, () => undefined)
}
