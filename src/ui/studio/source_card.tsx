/** Chooses what is in the picture: a screen or window, and the webcam. */
import SourceIcon from '@mui/icons-material/DesktopWindowsOutlined'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { FramingControls } from './framing_controls'
import style from './source_card.module.css'
import { StudioCard } from './studio_card'
import type { StudioState } from './studio_state'
import { showSwitchDialog } from './switch_dialog'
import { WebcamControls } from './webcam_controls'

/**
 * Ids are tested by prefix, and whatever matches nothing falls through to the window text. So
 * "window:5" and "portal:" ids both read as a shared window, and a new kind of source needs its
 * own test above the last line.
 */
const sourceText = (l: L, sourceId: string) => {
  if (sourceId === '') return l.studioNothingChosen
  if (sourceId.startsWith('test:2')) return l.studioSourceShared('Test window')
  // the camera may have been shared before the studio was opened
  if (sourceId.startsWith('camera')) return l.studioSourceShared(l.webcamTitle)
  // "test:1" counts as a screen here, while "test:2" has already returned above with its own name.
  const isScreen = sourceId.startsWith('screen') || sourceId === 'test:1'
  return l.studioSourceShared(isScreen ? l.studioSourceScreen : l.studioSourceWindow)
}

export const SourceCard = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  // The status is undefined until it is first read, and then neither the warning nor the framing
  // controls appear. The warning also needs a reported problem: a status that can't compose but
  // has an empty composeProblem shows nothing.
  const { status, sourceId } = state
  return (
    <StudioCard title={l.studioSourcesTitle}>
      <div className={style.source}>
        <SourceIcon />
        <span className={style.name}>{sourceText(l, sourceId)}</span>
        <Button
          data-key="studio-switch"
          variant={sourceId === '' ? 'outlined' : 'text'}
          onClick={() => showSwitchDialog(state)}
        >
          {l.studioSourceSwitch}
        </Button>
      </div>
      {status && !status.canCompose && status.composeProblem !== '' && (
        <p className={style.warning}>{l.webcamNoCompositor}</p>
      )}
      <div className={style.controls}>
        <WebcamControls state={state} />
        {status?.canCompose && status.canFrame && <FramingControls state={state} />}
      </div>
    </StudioCard>
  )
})
