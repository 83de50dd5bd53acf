/** The studio's page. It is shown in a window of its own, or in a dialog if the browser doesn't allow another window. */
import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { useL } from '../../l10n/use_l'
import { useViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { WhenFetched } from '../parts/when_fetched'
import { HotkeysCard } from './hotkeys_card'
import { PreviewCard } from './preview_card'
import { SetupsCard } from './setups_card'
import { SoundCard } from './sound_card'
import { SourceCard } from './source_card'
import { StudioHeader } from './studio_header'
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
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const view = ref.current?.ownerDocument.defaultView
    ref.current?.focus()
    // A dialog handles Escape itself. Listens on the window, since no element has the focus after a pressed button was removed.
    if (view && ownWindow) return state.listen(view, 'keydown', ({ key }) => key === 'Escape' && state.close())
    return undefined
  }, [state, ownWindow])
  return (
    <div data-key="studio" className={style.page} tabIndex={-1} ref={ref}>
      {ownWindow && <title>{l.studioWindowTitle}</title>}
      <StudioHeader state={state} />
      <div className={style.body}>
        <WhenFetched fetched={state.opening}>
          {() => (
            <div className={style.columns}>
              <div className={style.centre}>
                <div className={style.preview}>
                  <PreviewCard state={state} />
                </div>
                <SourceCard state={state} />
              </div>
              <div className={style.start}>
                <SetupsCard state={state} />
              </div>
              <div className={style.end}>
                <SoundCard state={state} />
                <HotkeysCard state={state} />
              </div>
            </div>
          )}
        </WhenFetched>
      </div>
    </div>
  )
})
