/** What viewers see. */
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { MovingPicture } from '../streams/moving_picture'
import { StudioCard } from './studio_card'
import type { StudioState } from './studio_state'

export const PreviewCard = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  return (
    <StudioCard title={l.studioPreviewTitle} hint={l.studioWebcamDragHint}>
      <MovingPicture texture={state.texture} data-key="studio-preview" label={l.studioPreviewLabel} />
    </StudioCard>
  )
})
