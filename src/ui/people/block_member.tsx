/** Hides what somebody writes, and shows it again. */
import BlockIcon from '@mui/icons-material/BlockRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

export const blockAction = (home: HomeScreenState, { userId, name }: core.MemberView): Action => {
  const blocked = home.data.blocked.has(userId)
  return {
    key: blocked ? 'unblock' : 'block',
    label: blocked ? tr.memberUnblock : tr.memberBlock,
    icon: <BlockIcon />,
    run: () =>
      home.change(
        () => core.setBlocked({ userId, blocked: !blocked }),
        (error) => tr.memberChangeFailed({ name, error }),
        blocked ? tr.memberUnblocked(name) : tr.memberBlocked(name),
      ),
  }
}
