/** Answers of a fake core for voice channels: the person can join and leave, and is alone there. */
import * as core from '../src/core_bridge/core'
import type { Answers } from '../src/core_bridge/fake_core'
import { make } from '../src/core_bridge/wire'

export const quietVoice = (settings: Partial<core.VoiceSettingsView> = {}) => {
  const voice = { status: make(core.VoiceStatusView, {}) }
  const answers = {
    voiceSettings: make(core.VoiceSettingsView, settings),
    voiceJoin: (place) => {
      voice.status = make(core.VoiceStatusView, { inVoice: true, ...place })
    },
    voiceLeave: () => {
      voice.status = make(core.VoiceStatusView, {})
    },
    voiceStatus: () => voice.status,
    voiceLevels: [],
    systemIdleMs: undefined,
  } satisfies Answers
  return { voice, answers }
}
