/** Shows the request of a website to sign the person in. No website may ask yet, which it says. */
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

const WebLoginConfirm = () => {
  const l = useL()
  return (
    <AppDialog title={l.webLoginTitle} width={420} focusButton>
      <p className={dialog.error}>{l.webLoginForeignSite}</p>
    </AppDialog>
  )
}

export const showWebLoginConfirm = () => showDialog<void>(() => <WebLoginConfirm />)
