/** A member who may not write for a while. */
import TimeoutIcon from '@mui/icons-material/TimerOffOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

export const inTimeout = ({ timeoutUntil }: core.MemberView) => timeoutUntil > Date.now()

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
      icon: <TimeoutIcon />,
      run: () =>
        home.change(
          () => core.endTimeout({ communityId, userId }),
          (error) => tr.timeoutChangeFailed({ member: name, error }),
          tr.timeoutEnded(name),
        ),
      startsGroup: true,
    }
  )
}
