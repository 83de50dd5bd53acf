/** Voice channels in which nobody but the person talks: they come and go as the screen asks. */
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
