/** The controls for how the source fills the picture, such as its zoom. */
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { ChoiceChip } from '../parts/choice_chip'
import { SliderRow } from '../settings/slider_row'
import { mostZoom } from './crop'
import style from './framing_controls.module.css'
import card from './studio_card.module.css'
import type { StudioState } from './studio_state'

/**
 * Moving the slider goes to `dragZoom`, which shows each value but may skip sending it; `onChange`
 * goes to `setZoom`, which doesn't skip. `framing.zoom` is kept between 1 and `mostZoom`, so it
 * fits the slider's range.
 */
export const FramingControls = observer(({ state: { framing } }: { readonly state: StudioState }) => {
  const l = useL()
  // `canReset` looks at the person's own crop, so the button stays disabled when parts are cut off
  // merely because the source fills the picture. A reset restores the whole source but keeps
  // `fit`.
  const { fit, zoom, canReset } = framing
  // The first of each pair is the value sent as `fit`. `change` merges it into the present
  // framing, so choosing another one leaves the person's crop as it is.
  const fits = [
    ['fit', l.studioFramingFit],
    ['fill', l.studioFramingFill],
    // cuts off black edges that the source contains
    ['auto', l.studioFramingBlackEdges],
  ] as const
  return (
    <div className={style.controls}>
      <fieldset className={card.choices}>
        <legend>{l.studioFramingTitle}</legend>
        {fits.map(([value, label]) => (
          <ChoiceChip
            key={value}
            data-key={`studio-fit-${value}`}
            label={label}
            chosen={value === fit}
            choose={() => framing.change({ fit: value })}
          />
        ))}
      </fieldset>
      <p className={style.note}>{l.studioFramingExplain}</p>
      <div className={style.zoom}>
        <SliderRow
          data-key="studio-zoom"
          label={l.zoomLabel}
          text={`${zoom.toFixed(2)}×`}
          value={zoom}
          min={1}
          max={mostZoom}
          step={0.25}
          onMove={(zoom) => framing.dragZoom(zoom)}
          onChange={(zoom) => framing.setZoom(zoom)}
        />
        <Button data-key="studio-crop-reset" disabled={!canReset} onClick={() => framing.reset()}>
          {l.studioCropReset}
        </Button>
      </div>
      <p className={style.note}>{l.studioCropHint}</p>
    </div>
  )
})
