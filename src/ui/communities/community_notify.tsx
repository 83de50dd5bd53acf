/** Chooses which messages of a community or conversation notify: those of the general setting, or others. */
import BellIcon from '@mui/icons-material/NotificationsNoneRounded'
import { notifyPrefs, setCommunityNotify } from '../../background/notify_prefs'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'

/**
 * A level other than 'all' or 'off' is named as mentions, so a new level would need its own case
 * here.
 */
export const notifyLevelName = (level: string) =>
  level === 'all' ? tr.notifyLevelAll : level === 'off' ? tr.notifyLevelNothing : tr.notifyLevelMentions

/**
 * A community without its own entry has undefined as its chosen level, which checks the first
 * choice. With a general level of 'off' and no entry, that choice has the key notify-default and
 * its label contains the name for 'off'.
 */
const showLevels = ({ communityId, name }: CommunityView, at: Point | Element) => {
  const { level: general, communities } = notifyPrefs
  const chosen = communities.get(communityId)
  const levels = [undefined, 'all', 'mentions', 'off'] as const
  return showMenu(
    at,
    levels.map((level) => ({
      key: `notify-${level ?? 'default'}`,
      label: level ? notifyLevelName(level) : tr.notifyAsInSettings(notifyLevelName(general)),
      checked: level === chosen,
      // The first choice passes undefined, not a copy of the general level.
      run: () => setCommunityNotify(communityId, level),
    })),
    tr.notifyCommunityTitle(name),
  )
}

export const notifyAction = (community: CommunityView, at: Point | Element): Action => ({
  key: 'notify',
  label: tr.notifySettingsTitle,
  icon: <BellIcon />,
  run: () => showLevels(community, at),
})
