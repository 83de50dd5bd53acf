/** The signed-in person at the foot of the channel panel: who they are, how others see them, and their address. */
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import LanguageIcon from '@mui/icons-material/TranslateRounded'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { showNotice } from '../../toolkit/launchers'
import { showLanguageSettings } from '../language/language_settings'
import { StatusAvatar } from '../people/presence'
import { PanelButton } from './home_panel_buttons'
import type { HomeScreenState } from './home_screen_state'
import style from './user_bar.module.css'
import { accountAddress, statusMenu } from './user_bar_actions'

export const UserBar = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const { myName, props } = home
  const { id, keyStorage } = props.account
  const copyAddress = () =>
    attempt(async () => {
      await navigator.clipboard.writeText(accountAddress(props.account))
      showNotice(l.accountAddressCopied)
    })
  return (
    <section className={style.bar}>
      <button
        type="button"
        data-key="my-status"
        className={style.me}
        aria-haspopup="menu"
        title={l.profileSetStatus}
        onClick={({ currentTarget }) => statusMenu(home, currentTarget)}
      >
        <StatusAvatar id={id} name={myName || id} size={36} ring="var(--sidebar)" />
        <span className={style.words}>
          {myName ? (
            <span className={style.name}>{myName}</span>
          ) : (
            <span className={`${style.name} ${style.missing}`}>{l.displayNamePick}</span>
          )}
          {keyStorage === 'file' ? (
            <span className={`${style.id} ${style.warning}`} title={l.databaseKeyInFileExplain}>
              {l.databaseKeyInFile}
            </span>
          ) : (
            <span className={style.id}>{id}</span>
          )}
        </span>
      </button>
      <PanelButton data-key="copy-address" label={l.accountAddressCopy} onClick={copyAddress}>
        <CopyIcon sx={{ fontSize: '1.125rem' }} />
      </PanelButton>
      <PanelButton data-key="open-language" label={l.languageSettingsTitle} onClick={showLanguageSettings}>
        <LanguageIcon sx={{ fontSize: '1.125rem' }} />
      </PanelButton>
    </section>
  )
})
