/** Chooses what viewers hear. */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import dialog from '../parts/app_dialog.module.css'
import { ChoiceChip } from '../parts/choice_chip'
import { PlayingPrograms } from '../streams/playing_programs'
import { StreamMixer } from '../streams/stream_mixer'
import { MicrophoneSwitch } from '../voice/microphone_switch'
import style from './sound_card.module.css'
import { StudioCard } from './studio_card'
import type { StudioState } from './studio_state'

/**
 * Whether the source is a program, which can have a sound of its own. "portal:" stands for a window that was chosen in the
 * desktop's own dialog, "test:2" for the test window.
 */
const isProgram = (sourceId: string) => /^(window:|portal:|test:2$)/.test(sourceId)

export const SoundCard = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  return (
    <StudioCard title={l.studioSoundTitle}>
      {core.streamSoundSupported() && <SoundChoices state={state} />}
      {state.share.status?.live && <StreamMixer compact />}
      <p className={dialog.note}>{l.studioSoundExplain}</p>
    </StudioCard>
  )
})

const SoundChoices = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  const { sound: current, home } = state
  const sounds = [
    ['off', l.studioAudioOff],
    ['app', l.studioAudioAppOnly],
    ['desktop', l.studioAudioDesktop],
  ] as const
  return (
    <>
      <div className={style.chips}>
        {sounds.map(([sound, label]) => (
          <ChoiceChip
            key={sound}
            data-key={`studio-sound-${sound}`}
            label={label}
            chosen={sound === current}
            disabled={sound === 'app' && !isProgram(state.sourceId)}
            choose={() => state.run(() => core.streamSetAudio({ audio: sound }))}
          />
        ))}
      </div>
      {current === 'app' && <ProgramChoice />}
      {/* the microphone of the call: without a call there is nothing to switch */}
      {home.voice.status && <MicrophoneSwitch data-key="studio-include-mic" home={home} />}
    </>
  )
})

/** Linux desktops don't tell which program a window belongs to, so the person chooses it. Elsewhere this shows nothing. */
const ProgramChoice = () => {
  const l = useL()
  const [chosen, setChosen] = useState(() => ({ programId: core.streamSoundProgram(), name: '' }))
  const choose = (program: core.PlayingProgramView) => {
    core.streamSetProgram(program)
    setChosen(program)
  }
  return (
    <PlayingPrograms
      chosen={chosen}
      none={l.soundProgramChoose}
      explanation={l.soundProgramUnknownForWindow}
      choose={choose}
    />
  )
}
