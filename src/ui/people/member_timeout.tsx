/** Actions that start and end a member's timeout, during which the member can't write. */
import EndIcon from '@mui/icons-material/TimerOffOutlined'
import TimeoutIcon from '@mui/icons-material/TimerOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'

/**
 * The end itself no longer counts as timed out. A value of 0 is long past, so it means no timeout.
 */
export const inTimeout = ({ timeoutUntil }: core.MemberView) => timeoutUntil > Date.now()

/**
 * Offered in communities only, not in groups or direct conversations, and only while no timeout is
 * running.
 */
export const timeoutAction = (
  home: HomeScreenState,
  { communityId, kind }: core.CommunityView,
  member: core.MemberView,
): Action | false => {
  const { userId, name, canTimeout } = member
  return (
    kind === 'community' &&
    canTimeout &&
    !inTimeout(member) && {
      key: 'timeout',
      label: `${tr.timeoutLabel}…`,
      icon: <TimeoutIcon />,
      run: async () => {
        // The dialog's code is loaded when it is first needed, not together with the menu.
        const { showTimeoutDialog } = await import('./timeout_dialog')
        const notice = await showTimeoutDialog({ communityId, userId, name })
        // Without a notice nothing was changed, so there is nothing to show or reload.
        if (notice === undefined) return
        showNotice(notice)
        // The member views hold the end of the timeout, so they are fetched again for the panel
        // and the next menu to show it.
        await home.data.reload()
      },
    }
  )
}

/**
 * The counterpart of `timeoutAction`: it needs the same right, but a timeout that is still
 * running. It asks no question, and `home.change` gets the texts for both failure and success.
 */
export const endTimeoutAction = (
  home: HomeScreenState,
  { communityId }: core.CommunityView,
  member: core.MemberView,
): Action | false => {
  const { userId, name, canTimeout } = member
  return (
    canTimeout &&
    inTimeout(member) && {
      key: 'untimeout',
      label: tr.timeoutEnd,
      icon: <EndIcon />,
      run: () =>
        home.change(
          () => core.endTimeout({ communityId, userId }),
          (error) => tr.timeoutChangeFailed({ member: name, error }),
          tr.timeoutEnded(name),
        ),
    }
  )
}
