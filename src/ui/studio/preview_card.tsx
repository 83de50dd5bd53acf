/** Shows what viewers see. The webcam, the shared picture and its edges can be moved here. */
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { MovingPicture } from '../streams/moving_picture'
import { CropLayer } from './crop_layer'
import style from './preview_card.module.css'
import { StudioCard } from './studio_card'
import type { StudioState } from './studio_state'
import { showSwitchDialog } from './switch_dialog'
import { WebcamBox } from './webcam_box'

/**
 * The crop and webcam layers don't depend on `pictureCount`, so they can appear while the waiting
 * text still stands in for the picture. That text becomes a button for choosing a source once the
 * status says that there is none; without a status it says that the preview is starting.
 */
export const PreviewCard = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  const { status, framing, webcam } = state
  // Until the first status arrives, `canFrame` is false and `sourceWidth` is 0, which keeps the
  // crop layer away. `canCompose` is true by default, so the webcam's box can be shown already.
  const { canCompose = true, canFrame = false, sourceWidth = 0, cameraProblem = '' } = status ?? {}
  return (
    <StudioCard title={l.studioPreviewTitle} hint={webcam.camera ? l.studioWebcamDragHint : undefined}>
      <div className={style.preview}>
        {status && status.pictureCount > 0 ? (
          <MovingPicture texture={state.texture} data-key="studio-preview" label={l.studioPreviewLabel} />
        ) : (
          <div data-key="studio-preview-waiting" className={style.waiting}>
            {status?.sourceId === '' ? (
              <button type="button" className={style.choose} onClick={() => showSwitchDialog(state)}>
                {l.studioNothingChosen}
              </button>
            ) : (
              l.studioPreviewStarting
            )}
          </div>
        )}
        <div className={style.safeArea} />
        {canCompose && canFrame && sourceWidth > 0 && <CropLayer framing={framing} />}
        {canCompose && webcam.camera && cameraProblem === '' && <WebcamBox webcam={webcam} />}
      </div>
    </StudioCard>
  )
})
