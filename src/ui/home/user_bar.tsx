/** The signed-in person's name and status, at the foot of the channel panel. */
import SettingsIcon from '@mui/icons-material/SettingsOutlined'
import { observer } from 'mobx-react-lite'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { actionsOf } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import { IconAction } from '../parts/icon_action'
import { copyAddressAction } from '../people/copy_address'
import { ownProfileActions } from '../people/own_profile'
import { ownStatus, statusActions } from '../people/own_status'
import { StatusAvatar } from '../people/presence'
import { openSettings } from '../settings/open_settings'
import type { HomeScreenState } from './home_screen_state'
import { LatencyIndicator } from './latency_indicator'
import style from './user_bar.module.css'

/** The menu with the person's own status and profile. Each entry is defined by its feature, which says when it applies. */
const showOwnMenu = async (home: HomeScreenState, at: Element) => {
  const status = await ownStatus(home.me)
  if (home.ended) return
  const actions = actionsOf(...statusActions(status), ...ownProfileActions(home), copyAddressAction(home))
  await showMenu(at, actions, tr.profileSetStatus)
}

export const UserBar = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const { id, keyStorage } = home.props.account
  const name = home.ownName.shown
  return (
    <section className={style.bar}>
      <button
        type="button"
        data-key="my-status"
        className={style.me}
        aria-haspopup="menu"
        data-tip={l.profileSetStatus}
        onClick={({ currentTarget }) => showOwnMenu(home, currentTarget)}
      >
        <StatusAvatar id={id} name={name || id} size={36} ring="var(--sidebar)" />
        <span className={style.words}>
          {name ? (
            <span className={style.name}>{name}</span>
          ) : (
            <span className={`${style.name} ${style.missing}`}>{l.displayNamePick}</span>
          )}
          {keyStorage === 'file' ? (
            <span className={`${style.id} ${style.warning}`} data-tip={l.databaseKeyInFileExplain}>
              {l.databaseKeyInFile}
            </span>
          ) : (
            <span className={style.id}>{id}</span>
          )}
        </span>
      </button>
      <LatencyIndicator home={home} />
      <IconAction data-key="open-settings" label={l.settingsTitle} onClick={() => openSettings(home)}>
        <SettingsIcon />
      </IconAction>
    </section>
  )
})
