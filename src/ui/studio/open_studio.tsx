/** Opens the studio. There is only one: if it is open already, its window comes to the front. */
import { tr } from '../../l10n/locales'
import { showDialog } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import { SecondWindow } from '../parts/second_window'

let opened: SecondWindow | undefined

/** Returns false if the studio isn't open. */
export const returnToStudio = () => {
  opened?.focus()
  return opened !== undefined
}

export const openStudio = async (home: HomeScreenState) => {
  if (returnToStudio()) return
  const { StudioPage } = await import('./studio_page')
  // race: a second click may have opened it in the meantime
  if (opened) return
  opened = SecondWindow.open(<StudioPage home={home} close={() => opened?.close()} ownWindow />, {
    width: 1280,
    height: 800,
    onClosed: () => {
      opened = undefined
    },
  })
  // signing out closes the studio
  if (opened) return opened.closeWith(home)
  await showDialog<void>((close) => <StudioPage home={home} close={() => close()} ownWindow={false} />, {
    full: true,
    label: tr.studioTitle,
  })
}
