/** Signs the person in to a website with the code that the website shows. */
import ScannerIcon from '@mui/icons-material/QrCodeScannerRounded'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { webLoginBase, webLoginSite } from '../../platform/web_login_site'
import { bindText } from '../../toolkit/bind'
import { showDialog, useMarkSaved } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { showWebLoginConfirm } from './web_login_confirm'
import { parseWebLoginLink } from './web_login_link'
import { siteLabel, WebLoginState } from './web_login_state'

class WebLoginDialogState extends WebLoginState {
  @observable accessor code = ''

  constructor(
    private readonly close: () => void,
    markSaved: () => void,
  ) {
    super()
    // a used code isn't unsaved text: the dialog may be closed without a question
    this.react(() => this.done, markSaved)
  }

  async scan() {
    const { scanQr } = await import('./qr_scanner')
    const link = await scanQr(tr.scanQrCode, parseWebLoginLink)
    if (!link || this.ended) return
    this.close()
    showWebLoginConfirm(link)
  }
}

interface WebLoginDialogProps {
  /** The address of the one website that people can sign in to. */
  readonly site: string
  readonly close: () => void
}

const WebLoginDialog = observer(({ site, close }: WebLoginDialogProps) => {
  const markSaved = useMarkSaved()
  const state = useViewState(() => new WebLoginDialogState(close, markSaved))
  const l = useL()
  const frame = { title: l.webLoginTitle, width: 440 }
  if (state.done) {
    return (
      <AppDialog {...frame} closeLabel={l.actionDone} focusButton>
        <p className={dialog.text}>{l.webLoginSignedIn}</p>
      </AppDialog>
    )
  }
  const approve = {
    key: 'web-login-approve',
    label: l.webLoginApproveButton,
    run: () => state.approve({ site, base: webLoginBase, code: state.code }),
    disabled: state.code.trim() === '',
  }
  return (
    <AppDialog {...frame} action={approve} {...state.progress}>
      <p className={dialog.text}>{siteLabel(l, site, webLoginBase)}</p>
      <TextField
        data-key="web-login-code"
        label={l.webLoginCodeLabel}
        placeholder="ABCD-EFGH"
        {...bindText(state, 'code')}
        autoFocus
        slotProps={{ htmlInput: { autoComplete: 'off', spellCheck: false } }}
      />
      <Button
        data-key="web-login-scan"
        startIcon={<ScannerIcon />}
        sx={{ alignSelf: 'start' }}
        onClick={() => state.scan()}
      >
        {l.scanQrCode}
      </Button>
      <p className={dialog.note}>{l.webLoginSiteLearns}</p>
    </AppDialog>
  )
})

/** Does nothing if there is no website that people can sign in to. */
export const showWebLoginDialog = () => {
  const site = webLoginSite()
  if (site) showDialog<void>((close) => <WebLoginDialog site={site} close={close} />)
}
