/** Mutes a community, a conversation or a channel: with a dialog, or with the button in a channel's header. */
import BellIcon from '@mui/icons-material/NotificationsNoneOutlined'
import MutedIcon from '@mui/icons-material/NotificationsOffOutlined'
import { observer } from 'mobx-react-lite'
import { endMute, forever, isMuted, mutedUntil, setMute } from '../../background/mutes'
import { tr } from '../../l10n/locales'
import { formatDateTime } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { showDialog } from '../../toolkit/launchers'
import { ActionList, showMenu } from '../../toolkit/menu'
import { AppDialog } from './app_dialog'
import dialog from './app_dialog.module.css'
import { IconAction } from './icon_action'
import style from './mutes.module.css'

/** A choice of how long to mute or, if it is muted already, the action that ends that. */
const muteActions = (muteKey: string): readonly Action[] => {
  // Checked when the list is built, so a muted place offers only the end of its mute. To change
  // the duration, a person has to unmute first.
  if (isMuted(muteKey)) {
    return [{ key: 'unmute', label: tr.muteUnmute, run: () => endMute(muteKey) }]
  }
  // The number in a key is the duration in seconds that `setMute` gets: 28,800 is 8 × 3600, so
  // eight hours. Tests find the choices by these keys.
  return [
    { key: 'mute-900', label: tr.muteChoiceFifteenMinutes, run: () => setMute(muteKey, 900) },
    { key: 'mute-3600', label: tr.muteChoiceHour, run: () => setMute(muteKey, 3600) },
    { key: 'mute-28800', label: tr.muteChoiceEightHours, run: () => setMute(muteKey, 28_800) },
    { key: 'mute-86400', label: tr.muteChoiceDay, run: () => setMute(muteKey, 86_400) },
    { key: 'mute-forever', label: tr.muteChoiceForever, run: () => setMute(muteKey, 'forever') },
  ]
}

/**
 * `forever` is a number like the other ends, so it has to be told apart before the end is
 * formatted as a time.
 */
const muteText = (end: number) => (end === forever ? tr.muteUntilTurnedBackOn : tr.muteUntilTime(formatDateTime(end)))

/**
 * The dialog doesn't run the chosen action itself. `ActionList` hands it to `close`, which makes
 * it the dialog's result, and it runs after that.
 */
const showMuteDialog = async (muteKey: string, placeName: string) => {
  // Undefined if the place isn't muted; the dialog then has no sentence about the end.
  const end = mutedUntil(muteKey)
  const chosen = await showDialog<Action>(
    (close) => (
      <AppDialog title={tr.muteTarget(placeName)} closeLabel={tr.actionCancel}>
        {end !== undefined && <p className={dialog.text}>{muteText(end)}</p>}
        <ActionList
          autoFocusItem
          disablePadding
          className={style.choices}
          actions={muteActions(muteKey)}
          choose={close}
        />
      </AppDialog>
    ),
    { floating: true },
  )
  // Without a choice there is no action, and the mute stays as it was.
  chosen?.run()
}

/** The entry in the menu of a community, conversation or channel. */
export const muteAction = (muteKey: string, placeName: string, label = tr.muteTarget(placeName)): Action => {
  // Read when the entry is built, so a menu has to build it anew each time it opens, or the label
  // can be out of date. A label from the caller is used only while the place isn't muted.
  const muted = isMuted(muteKey)
  return {
    key: 'mute',
    label: muted ? tr.muteUnmute : label,
    icon: <MutedIcon />,
    // Even under the label for unmuting this opens the dialog, which shows when the mute ends and
    // offers `unmute`.
    run: () => showMuteDialog(muteKey, placeName),
  }
}

interface MuteButtonProps {
  readonly muteKey: string
  /** A channel's name has its "#". */
  readonly placeName: string
}

export const MuteButton = observer(({ muteKey, placeName }: MuteButtonProps) => {
  const l = useL()
  const end = mutedUntil(muteKey)
  // Names the action while the place isn't muted, but the state once it is, such as "Muted until"
  // with a time. The menu gets the same text.
  const label = end === undefined ? l.muteTarget(placeName) : muteText(end)
  return (
    <IconAction
      data-key="mute-button"
      label={label}
      aria-haspopup="menu"
      onClick={({ currentTarget }) => showMenu(currentTarget, muteActions(muteKey), label)}
    >
      {end === undefined ? <BellIcon /> : <MutedIcon className={style.muted} />}
    </IconAction>
  )
})
