/** The settings of the account: own profile, address, home node, recovery words and deletion. */
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import DeleteIcon from '@mui/icons-material/DeleteForeverOutlined'
import MoveIcon from '@mui/icons-material/DnsOutlined'
import CopiedIcon from '@mui/icons-material/DoneRounded'
import KeyIcon from '@mui/icons-material/KeyRounded'
import WebsiteIcon from '@mui/icons-material/LanguageRounded'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { isOnThisMachine } from '../../platform/this_machine'
import { webLoginSite } from '../../platform/web_login_site'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { useViewState } from '../../toolkit/view_state'
import { accountAddress } from '../account/account_address'
import { confirmAccountDeletion } from '../account/delete_account_dialog'
import { chooseHomeNode } from '../account/move_account'
import { confirmWithPin } from '../account/pin_dialog'
import { showRecoveryWordsDialog } from '../account/recovery_words_dialog'
import { showWebLoginDialog } from '../account/web_login_dialog'
import dialog from '../parts/app_dialog.module.css'
import { Failure } from '../parts/failure'
import { IconAction } from '../parts/icon_action'
import style from './account_settings.module.css'
import type { SettingsPageProps } from './settings_pages'
import { SettingsAction, SettingsCard, SettingsHeading, SettingsRow, SettingsView } from './settings_parts'

/**
 * Loads the account and performs the page's actions. Each action runs inside `run` of the form
 * state, and the page shows the resulting `error` at its end. The dialogs return whether the
 * person went through with it, and only then does anything follow.
 */
class AccountSettingsState extends FormState {
  readonly account = new Fetched(core.accountInfo)
  @observable accessor copied = false

  constructor(private readonly onAccountDeleted: () => void) {
    super()
  }

  override start() {
    this.account.load()
  }

  /**
   * Undefined until the account is loaded. The page then shows "…" instead and disables copying.
   */
  get address() {
    const { value } = this.account
    return value && accountAddress(value.id, value.serverAddress)
  }

  copy() {
    return this.run(async () => {
      // The empty text only satisfies the type, as the button is disabled while there is no
      // address.
      await navigator.clipboard.writeText(this.address ?? '')
      // Set after the clipboard has accepted the text, so a refused write shows neither the tick
      // nor the notice.
      this.copied = true
    })
  }

  move() {
    return this.run(async () => {
      // The address is built from the server address, so a move makes the loaded one outdated. If
      // the choice is cancelled, nothing is fetched.
      if (await chooseHomeNode()) await this.account.refresh()
    })
  }

  delete() {
    return this.run(async () => {
      // What happens after the deletion is left to the owner of this page, which passed the
      // callback.
      if (await confirmAccountDeletion()) this.onAccountDeleted()
    })
  }

  showWords() {
    return this.run(async () => {
      // The PIN comes before the words are requested, so that they don't leave the core without
      // it. The page can be closed while the PIN dialog is waiting; then the words aren't
      // requested at all.
      if (!(await confirmWithPin(tr.recoveryFullAccess)) || this.ended) return
      const words = await core.recoveryWords()
      // Checked again, because the page can also end while the core is answering, and the words
      // must not appear after that. The dialog isn't awaited, so the action is finished once it is
      // open.
      if (!this.ended) showRecoveryWordsDialog(words)
    })
  }
}

/**
 * Draws the profile actions that the surrounding settings pass in, then the address, then the
 * actions of the state. Signing in to the website is the only one of these that doesn't go through
 * the state.
 */
const AccountSettings = observer(({ profileActions, onAccountDeleted }: SettingsPageProps) => {
  const state = useViewState(() => new AccountSettingsState(onAccountDeleted))
  const l = useL()
  const { address, copied } = state
  // Without a site to sign in to, the action is left out rather than disabled.
  const canSignInToWebsite = webLoginSite() !== undefined
  // One message at a time: a failed action hides a failure to load the account, which shows again
  // if the former is cleared.
  const error = state.error ?? state.account.error
  return (
    <SettingsView>
      <SettingsCard>
        {profileActions().map(({ key, label, icon, run }) => (
          <SettingsAction key={key} data-key={`account-${key}`} icon={icon} label={label} onClick={run} />
        ))}
      </SettingsCard>
      <SettingsHeading>{l.accountYourAddress}</SettingsHeading>
      <SettingsCard>
        <SettingsRow>
          <span data-key="my-address" className={style.address}>
            {address ?? '…'}
          </span>
          <IconAction
            data-key="copy-address"
            label={l.accountAddressCopy}
            disabled={address === undefined}
            onClick={() => state.copy()}
          >
            {copied ? <CopiedIcon color="primary" /> : <CopyIcon />}
          </IconAction>
        </SettingsRow>
      </SettingsCard>
      {isOnThisMachine(state.account.value?.serverAddress ?? '') && <p className={dialog.note}>{l.accountOnlyHere}</p>}
      {copied && (
        <p role="status" className={dialog.note}>
          {l.accountAddressCopied}
        </p>
      )}
      <SettingsCard>
        <SettingsAction
          data-key="move-account"
          icon={<MoveIcon />}
          label={l.communityMove}
          onClick={() => state.move()}
        />
        <SettingsAction
          data-key="show-recovery-words"
          icon={<KeyIcon />}
          label={l.recoveryShow}
          onClick={() => state.showWords()}
        />
        {canSignInToWebsite && (
          <SettingsAction
            data-key="web-login"
            icon={<WebsiteIcon />}
            label={l.webLoginTitle}
            onClick={() => showWebLoginDialog()}
          />
        )}
        <SettingsAction
          data-key="delete-account"
          icon={<DeleteIcon />}
          label={l.accountDeleteAction}
          danger
          onClick={() => state.delete()}
        />
      </SettingsCard>
      <Failure text={error} />
    </SettingsView>
  )
})

export default AccountSettings
