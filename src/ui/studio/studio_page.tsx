/** The studio, in a window of its own or, where the browser allows none, over the main one. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import CircularProgress from '@mui/material/CircularProgress'
import { observer } from 'mobx-react-lite'
import type { KeyboardEvent } from 'react'
import { useL } from '../../l10n/use_l'
import { useViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { PreviewCard } from './preview_card'
import { SourceCard } from './source_card'
import style from './studio_page.module.css'
import { StudioState } from './studio_state'

interface StudioPageProps {
  readonly home: HomeScreenState
  readonly close: () => void
  readonly ownWindow: boolean
}

export const StudioPage = observer(({ home, close, ownWindow }: StudioPageProps) => {
  const state = useViewState(() => new StudioState(home, close))
  const l = useL()
  const leave = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && !event.defaultPrevented && state.hotkeys.capturing === undefined) close()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys that nothing inside wants
    <div
      data-key="studio"
      className={style.page}
      tabIndex={-1}
      ref={(page) => page?.focus()}
      onKeyDown={ownWindow ? leave : undefined}
    >
      {ownWindow && <title>{l.studioWindowTitle}</title>}
      <header className={style.header}>
        <h1 className={style.title}>{l.studioTitle}</h1>
        <IconAction data-key="studio-close" label={l.studioClose} onClick={close}>
          <CloseIcon />
        </IconAction>
      </header>
      <div className={style.body}>
        {state.studio ? (
          <div className={style.columns}>
            <div className={style.centre}>
              <PreviewCard state={state} />
              <SourceCard state={state} />
            </div>
            <div className={style.start} />
            <div className={style.end} />
          </div>
        ) : (
          <CircularProgress aria-label={l.actionLoading} className={style.waiting} />
        )}
      </div>
    </div>
  )
})
