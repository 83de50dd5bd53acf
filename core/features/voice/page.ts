/** Serves voice channels: joining, muting, volumes, moderation, settings and tests. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { forwardToCommunity } from '../../page/forward'
import { silenceDb } from '../../page/media/loudness'
import type { Session } from '../../page/session'
import { picturesOf } from '../streams/in_call'
import { voiceDevices } from './devices'
import { equipmentOf } from './equipment'
import { captureKey, demandOneUse, keysWorkEverywhere } from './hotkeys'
import { microphoneTestOf } from './microphone_test'
import { roomsOf } from './rooms'
import { voiceOf } from './voice'

/**
 * The setters get the wanted state and not a toggle, so a request that arrives twice asks for the
 * same state both times.
 */
const serveOwnVoice = (table: OperationTable<Session>) => {
  table.serve(core.voiceJoin, ({ communityId, channelId }, session) => voiceOf(session).join(communityId, channelId))
  table.serve(core.voiceLeave, (_args, session) => voiceOf(session).leave())
  table.serve(core.voiceStatus, (_args, session) => voiceOf(session).status)
  table.serve(core.voiceLevels, (_args, session) => voiceOf(session).levels)
  table.serve(core.voiceSetMuted, ({ muted }, session) => {
    voiceOf(session).muted = muted
  })
  table.serve(core.voiceSetDeafened, ({ deafened }, session) => {
    voiceOf(session).deafened = deafened
  })
  table.serve(core.voicePushToTalk, ({ pressed }, session) => {
    voiceOf(session).pressed = pressed
  })
}

const serveOthers = (table: OperationTable<Session>) => {
  table.serve(core.voiceRooms, async ({ communityId }, session) => {
    // `loaded` covers the stored volumes as well as the settings, and each listed person is shown
    // with a volume.
    await equipmentOf(session).settings.loaded
    return roomsOf(session).views(communityId, (scope, participant) =>
      voiceOf(session).localStateOf(scope, participant),
    )
  })
  table.serve(core.setUserVolume, async ({ userId, volume }, session) => {
    await equipmentOf(session).settings.setVolume(userId, volume)
    // Comes after the volume is stored. Outside a call there is no connection to update, and the
    // new volume is just kept.
    voiceOf(session).connection?.updateParticipants()
    // a shared screen may play its person's voice too
    picturesOf(session)?.followVolumes()
  })
  // The page decides nothing about these three: the community's node checks the permission, so the
  // `canMove`, `canMute` and `canDeafen` of a view are hints for display.
  forwardToCommunity(table, core.voiceMoveMember, core.voiceDisconnectMember, core.voiceSetServerState)
}

const serveSettings = (table: OperationTable<Session>) => {
  table.serve(core.voiceSettings, async (_args, session) => {
    const { settings } = equipmentOf(session)
    // Without this wait, a request early in the session could be answered with the initial
    // settings.
    await settings.loaded
    return settings.current
  })
  table.serve(core.setVoiceSettings, async ({ settings }, session) => {
    const equipment = equipmentOf(session)
    await equipment.settings.loaded
    // Has to run before the save, while `current` still holds the old settings to compare with. If
    // it throws, nothing is stored or applied.
    demandOneUse(settings, equipment.settings.current, voiceOf(session).moreHotkeys?.keys ?? [])
    await equipment.save(settings)
    // Gets no argument, so the new settings must be saved by now.
    await voiceOf(session).followSettings()
    // A microphone test that is running takes over the new settings too, but with push-to-talk
    // off, or the person would have to hold a key to hear the test.
    await microphoneTestOf(session).talking?.use(equipment.settings.talkingWithoutKey)
  })
  table.serve(core.voiceDevices, () => voiceDevices())
  // the application may capture keys itself
  table.serve(core.voiceFeatureFlag, () => true)
  table.serve(core.voiceCaptureKey, () => captureKey())
  // the shortcuts of the desktop aren't used
  table.serve(core.voiceSystemKey, async (_args, session) => ({
    heldByDesktop: false,
    triggerLabel: '',
    onlyInFront: !(await keysWorkEverywhere(session)),
    mayForget: false,
    canChooseMode: false,
  }))
}

const serveTests = (table: OperationTable<Session>) => {
  table.serve(core.voiceTestSpeakers, (_args, session) => equipmentOf(session).cues.preview('join_self', 1))
  table.serve(core.voiceTestStart, (_args, session) => microphoneTestOf(session).start())
  table.serve(core.voiceTestStop, (_args, session) => microphoneTestOf(session).stop())
  table.serve(core.voiceMeter, (_args, session) => {
    // A running test goes before the call. With neither, the answer below has level and threshold
    // both at silence, and no voice.
    const talking = microphoneTestOf(session).talking ?? voiceOf(session).connection?.talking
    return talking?.meter ?? { levelDb: silenceDb, thresholdDb: silenceDb, voiceDetected: false }
  })
}

export const serveVoice = (table: OperationTable<Session>) => {
  serveOwnVoice(table)
  serveOthers(table)
  serveSettings(table)
  serveTests(table)
}
