/** Actions that remove a member from a community, or ban them. */
import BanIcon from '@mui/icons-material/GavelRounded'
import KickIcon from '@mui/icons-material/PersonRemoveOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'
import { confirm } from '../parts/confirmation'

const remove = async (
  home: HomeScreenState,
  { communityId }: core.CommunityView,
  { userId, name }: core.MemberView,
  { banned }: { readonly banned: boolean },
) => {
  const sure = await confirm({
    title: banned ? tr.memberBanAsk(name) : tr.memberKickAsk(name),
    explanation: banned ? tr.memberBanExplain(name) : tr.memberKickExplain(name),
    yes: banned ? tr.memberBanConfirm : tr.memberKickConfirm,
    danger: true,
  })
  if (!sure) return
  await home.change(
    () => core.removeMember({ communityId, userId, banned }),
    (error) => tr.memberChangeFailed({ name, error }),
    banned ? tr.memberBanned(name) : tr.memberKicked(name),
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
    run: () => remove(home, community, member, { banned: false }),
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
    run: () => remove(home, community, member, { banned: true }),
    danger: true,
  }
