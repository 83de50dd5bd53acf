/** The settings for notifications. A closed application shows none, because nothing on a computer can wake it. */
import BellOffIcon from '@mui/icons-material/NotificationsOffOutlined'
import Button from '@mui/material/Button'
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { askToShowNotifications } from '../../background/notifications'
import {
  loadNotifyPrefs,
  type NotifySwitch,
  notifyLevels,
  notifyPrefs,
  setNotifyLevel,
  switchNotify,
} from '../../background/notify_prefs'
import { useL } from '../../l10n/use_l'
import { lifeCycle } from '../../platform/life_cycle'
import { Fetched } from '../../toolkit/fetched'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { notifyLevelName } from '../communities/community_notify'
import dialog from '../parts/app_dialog.module.css'
import { SwitchRow } from '../parts/switch_row'
import { WhenFetched } from '../parts/when_fetched'
import style from './notification_settings.module.css'
import { SettingsCard, SettingsHeading, SettingsView } from './settings_parts'

/**
 * Brings together two independent things: the browser's permission to show notifications, and the
 * stored preferences. This state holds a copy of the permission, and a notice stands above the
 * choices while it isn't 'granted'. The preferences live in the shared `notifyPrefs`, which the
 * rows read directly and change with switchNotify() and setNotifyLevel(), so they don't need this
 * state.
 */
class NotificationSettingsState extends ViewState {
  /**
   * Returns the shared object itself. The fetch serves to hold back the choices until the
   * preferences are loaded; NotifyChoices ignores the fetched value and reads `notifyPrefs`.
   */
  readonly prefs = new Fetched(async () => {
    await loadNotifyPrefs()
    return notifyPrefs
  })
  /**
   * MobX can't observe the browser's own property, so a copy is kept here and has to be read again
   * whenever it may have changed.
   */
  @observable accessor permission = Notification.permission

  override start() {
    this.prefs.load()
    // the permission may have changed in the system's settings in the meantime
    this.react(
      () => lifeCycle.state,
      () => this.#readPermission(),
    )
  }

  /**
   * The answer is read from the browser afterwards. If it is 'denied', the notice stays but its
   * button disappears; if it is still 'default', the button stays too.
   */
  async allow() {
    await askToShowNotifications()
    this.#readPermission()
  }

  #readPermission() {
    this.permission = Notification.permission
  }
}

/**
 * The button is there just for 'default', since browsers don't ask again after a refusal. With
 * 'denied' the explanation remains, and the permission has to be changed outside the application.
 */
const NotAllowed = observer(({ state }: { readonly state: NotificationSettingsState }) => {
  const l = useL()
  return (
    <section className={style.blocked}>
      <BellOffIcon />
      <h3>{l.notifyDeviceOff}</h3>
      <p className={dialog.text}>{l.notifyDeviceOffExplain}</p>
      {state.permission === 'default' && (
        <Button data-key="notify-allow" variant="contained" onClick={() => state.allow()}>
          {l.notifyTurnOn}
        </Button>
      )}
    </section>
  )
})

interface NotifyRowProps {
  readonly name: NotifySwitch
  readonly title: string
  readonly note: string
  readonly disabled?: boolean
}

/**
 * `name` selects the preference that is read and written, and also forms the key: "inApp" gives
 * "notify-inApp". The other props go to SwitchRow unchanged.
 */
const NotifyRow = observer(({ name, ...row }: NotifyRowProps) => (
  <SwitchRow
    data-key={`notify-${name}`}
    {...row}
    checked={notifyPrefs[name]}
    onChange={(on) => switchNotify(name, on)}
  />
))

/**
 * The switch for the preview is disabled while `system` is off, but its stored value isn't
 * touched, so it returns as it was. The radio buttons have their own handlers, which pass on the
 * typed level instead of the string from the event.
 */
const NotifyChoices = observer(() => {
  const l = useL()
  const { level, system } = notifyPrefs
  return (
    <>
      <SettingsHeading>{l.notifyInsideTitle}</SettingsHeading>
      <SettingsCard>
        <NotifyRow name="inApp" title={l.notifyInside} note={l.notifyInsideExplain} />
      </SettingsCard>
      <SettingsHeading>{l.notifyOutsideTitle}</SettingsHeading>
      <SettingsCard>
        <NotifyRow name="system" title={l.notifySystem} note={l.notifySystemExplain} />
        <NotifyRow name="preview" title={l.notifyShowText} note={l.notifyShowTextExplain} disabled={!system} />
      </SettingsCard>
      <SettingsHeading>{l.notifyWhichMessages}</SettingsHeading>
      <SettingsCard>
        <RadioGroup aria-label={l.notifyWhichMessages} value={level}>
          {notifyLevels.map((one) => (
            <FormControlLabel
              key={one}
              data-key={`level-${one}`}
              value={one}
              label={notifyLevelName(one)}
              control={<Radio onChange={() => setNotifyLevel(one)} />}
            />
          ))}
        </RadioGroup>
      </SettingsCard>
      <p className={dialog.note}>{l.notifyPerCommunityHint}</p>
      <SettingsHeading>{l.notifyOtherTitle}</SettingsHeading>
      <SettingsCard>
        <NotifyRow name="voice" title={l.notifyVoiceTitle} note={l.notifyVoiceExplain} />
        <NotifyRow name="joins" title={l.notifyNewMembersTitle} note={l.notifyNewMembersExplain} />
      </SettingsCard>
    </>
  )
})

const NotificationSettings = observer(() => {
  const state = useViewState(() => new NotificationSettingsState())
  return (
    <SettingsView>
      {state.permission !== 'granted' && <NotAllowed state={state} />}
      <WhenFetched fetched={state.prefs}>{() => <NotifyChoices />}</WhenFetched>
    </SettingsView>
  )
})

export default NotificationSettings
