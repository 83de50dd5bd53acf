/** Opens the studio: one at most, whose window comes to the front when somebody wants it again. */
import { tr } from '../../l10n/locales'
import { showDialog } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import { SecondWindow } from '../parts/second_window'

let opened: SecondWindow | undefined

/** False when it isn't open. */
export const returnToStudio = () => {
  opened?.focus()
  return opened !== undefined
}

export const openStudio = async (home: HomeScreenState) => {
  if (returnToStudio()) return
  const { StudioPage } = await import('./studio_page')
  // somebody clicked twice
  if (opened) return
  const close = () => opened?.close()
  // whoever signs out takes it along
  const forget = home.own(close)
  opened = SecondWindow.open(<StudioPage home={home} close={close} ownWindow />, {
    width: 1280,
    height: 800,
    onClosed: () => {
      opened = undefined
      forget()
    },
  })
  if (opened) return
  forget()
  await showDialog<void>((close) => <StudioPage home={home} close={() => close()} ownWindow={false} />, {
    full: true,
    label: tr.studioTitle,
  })
}
