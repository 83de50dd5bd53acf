/** Takes a member out of a community, for now or for good. */
import BanIcon from '@mui/icons-material/GavelRounded'
import KickIcon from '@mui/icons-material/PersonRemoveOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'
import { confirm } from '../parts/confirmation'

const kick = async (home: HomeScreenState, { communityId }: core.CommunityView, { userId, name }: core.MemberView) => {
  const sure = await confirm({
    title: tr.memberKickAsk(name),
    explanation: tr.memberKickExplain(name),
    yes: tr.memberKickConfirm,
    danger: true,
  })
  if (!sure) return
  await home.change(
    () => core.removeMember({ communityId, userId, banned: false }),
    (error) => tr.memberChangeFailed({ name, error }),
    tr.memberKicked(name),
  )
}

const ban = async (home: HomeScreenState, { communityId }: core.CommunityView, { userId, name }: core.MemberView) => {
  const sure = await confirm({
    title: tr.memberBanAsk(name),
    explanation: tr.memberBanExplain(name),
    yes: tr.memberBanConfirm,
    danger: true,
  })
  if (!sure) return
  await home.change(
    () => core.removeMember({ communityId, userId, banned: true }),
    (error) => tr.memberChangeFailed({ name, error }),
    tr.memberBanned(name),
  )
}

export const kickAction = (
  home: HomeScreenState,
  community: core.CommunityView,
  member: core.MemberView,
): Action | false =>
  member.canKick && {
    key: 'kick',
    label: tr.memberKickConfirm,
    icon: <KickIcon />,
    run: () => kick(home, community, member),
    danger: true,
  }

export const banAction = (
  home: HomeScreenState,
  community: core.CommunityView,
  member: core.MemberView,
): Action | false =>
  member.canBan && {
    key: 'ban',
    label: tr.memberBan,
    icon: <BanIcon />,
    run: () => ban(home, community, member),
    danger: true,
  }
