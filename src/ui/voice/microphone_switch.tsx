/** The switch for the microphone where people choose what they share. It is the same microphone as in the voice bar. */
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { HomeScreenState } from '../home/home_screen_state'
import { SwitchRow } from '../parts/switch_row'
import { whyUnheard } from './why_unheard'

interface SwitchProps {
  readonly 'data-key': string
  readonly home: HomeScreenState
}

export const MicrophoneSwitch = observer(({ home, ...rest }: SwitchProps) => {
  const l = useL()
  const { voice } = home
  return (
    <SwitchRow
      {...rest}
      title={l.phoneShareMicrophone}
      note={whyUnheard(l, home) ?? l.microphoneInCall}
      checked={!voice.isMuted}
      disabled={voice.isSilenced}
      onChange={() => voice.toggleMicrophone()}
    />
  )
})
