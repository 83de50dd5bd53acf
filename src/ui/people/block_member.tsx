/** Hides what somebody writes, and shows it again. */
import BlockIcon from '@mui/icons-material/BlockRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

type Blocked = Pick<core.MemberView, 'userId' | 'name'>

export const block = (home: HomeScreenState, { userId, name }: Blocked, blocked: boolean) =>
  home.change(
    () => core.setBlocked({ userId, blocked }),
    (error) => tr.memberChangeFailed({ name, error }),
    blocked ? tr.memberBlocked(name) : tr.memberUnblocked(name),
  )

export const blockAction = (home: HomeScreenState, member: Blocked): Action => {
  const blocked = home.data.blocked.has(member.userId)
  return {
    key: blocked ? 'unblock' : 'block',
    label: blocked ? tr.memberUnblock : tr.memberBlock,
    icon: <BlockIcon />,
    run: () => block(home, member, !blocked),
  }
}
