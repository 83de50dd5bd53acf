/** Asks whether a website may sign the person in, after they opened its link or scanned its code. */
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { isWebLoginSite } from '../../platform/web_login_site'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import style from './web_login_confirm.module.css'
import type { WebLoginLink } from './web_login_link'
import { siteLabel, WebLoginState } from './web_login_state'

interface RequestProps {
  readonly link: WebLoginLink
}

/** Shown instead of the question: people can sign in to a single website, and the link is for another. */
const ForeignSite = () => {
  const l = useL()
  return (
    <AppDialog title={l.webLoginTitle} width={420} focusButton>
      <p className={dialog.error}>{l.webLoginForeignSite}</p>
    </AppDialog>
  )
}

class WebLoginConfirmState extends WebLoginState {
  readonly account = new Fetched(core.accountInfo)

  override start() {
    this.account.load()
  }

  get accountName() {
    const { value } = this.account
    return value?.name || value?.id || '…'
  }
}

const WebLoginConfirm = observer(({ link }: RequestProps) => {
  const state = useViewState(() => new WebLoginConfirmState())
  const l = useL()
  const site = siteLabel(l, link.site, link.base)
  const frame = { title: l.webLoginConfirm(site), width: 420 }
  if (state.done) {
    return (
      <AppDialog {...frame} closeLabel={l.actionDone} focusButton>
        <p className={dialog.text}>{l.webLoginSignedIn}</p>
      </AppDialog>
    )
  }
  // no button has the focus: the link may come while somebody types, and Enter must not approve it
  const approve = { key: 'web-login-approve', label: l.webLoginApproveButton, run: () => state.approve(link) }
  return (
    <AppDialog {...frame} action={approve} {...state.progress}>
      <p className={dialog.text}>{l.webLoginConfirmAs({ site, name: state.accountName })}</p>
      <output className={style.code}>{link.code.toUpperCase().replace(/^(.{4})(.{4})$/, '$1-$2')}</output>
      <p className={dialog.note}>{l.webLoginSiteLearns}</p>
    </AppDialog>
  )
})

export const showWebLoginConfirm = (link: WebLoginLink) =>
  showDialog<void>(() => (isWebLoginSite(link.site, link.base) ? <WebLoginConfirm link={link} /> : <ForeignSite />))
