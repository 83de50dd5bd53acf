/** What is in the picture: a screen or window, and the webcam. */
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { FramingControls } from './framing_controls'
import { StudioCard } from './studio_card'
import type { StudioState } from './studio_state'
import { WebcamControls } from './webcam_controls'

export const SourceCard = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  const { status } = state
  return (
    <StudioCard title={l.studioSourcesTitle}>
      {status?.canCompose && status.canFrame && <FramingControls state={state} />}
      <WebcamControls state={state} />
    </StudioCard>
  )
})
