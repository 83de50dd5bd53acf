/** What a person can do about a member of the open community. */
import BlockIcon from '@mui/icons-material/BlockRounded'
import MessageIcon from '@mui/icons-material/ChatBubbleOutlineRounded'
import ReportIcon from '@mui/icons-material/FlagOutlined'
import BanIcon from '@mui/icons-material/GavelRounded'
import KickIcon from '@mui/icons-material/PersonRemoveOutlined'
import TimeoutIcon from '@mui/icons-material/TimerOffOutlined'
import OwnerIcon from '@mui/icons-material/WorkspacePremiumOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import { messageMember } from '../community/community_actions'
import { runChange } from '../home/home_change'
import type { HomeScreenState } from '../home/home_screen_state'
import { confirm } from '../parts/confirmation'
import { showReportDialog } from './report_dialog'

export const inTimeout = ({ timeoutUntil }: core.MemberView) => timeoutUntil > Date.now()

export const showMemberMenu = (home: HomeScreenState, member: core.MemberView, at: Point | Element) => {
  const { currentCommunity: community } = home.place
  if (community) showMenu(at, memberActions(home, community, member), member.name)
}

const memberActions = (
  home: HomeScreenState,
  community: core.CommunityView,
  member: core.MemberView,
): readonly Action[] => {
  const { communityId, name: communityName } = community
  const { userId, name, botKind } = member
  const change = (work: () => Promise<string | undefined>) =>
    runChange(home, work, (error) => tr.memberChangeFailed({ name, error }))

  const block = (blocked: boolean) =>
    change(async () => {
      await core.setBlocked({ userId, blocked })
      return blocked ? tr.memberBlocked(name) : tr.memberUnblocked(name)
    })

  const report = async () => {
    if (await showReportDialog({ userId, name, communityId })) showNotice(tr.memberReported(name))
  }

  const remove = async (banned: boolean) => {
    const sure = await confirm({
      title: banned ? tr.memberBanAsk(name) : tr.memberKickAsk(name),
      explanation: banned ? tr.memberBanExplain(name) : tr.memberKickExplain(name),
      yes: banned ? tr.memberBanConfirm : tr.memberKickConfirm,
      danger: true,
    })
    if (!sure) return
    await change(async () => {
      await core.removeMember({ communityId, userId, banned })
      return banned ? tr.memberBanned(name) : tr.memberKicked(name)
    })
  }

  const handOver = async () => {
    const sure = await confirm({
      title: tr.memberMakeOwnerAsk(name),
      explanation: tr.memberMakeOwnerExplain({ name, community: communityName }),
      yes: tr.memberMakeOwnerConfirm,
    })
    if (!sure) return
    await change(async () => {
      await core.transferOwnership({ communityId, userId })
      return tr.memberOwnsNow({ name, community: communityName })
    })
  }

  const endTimeout = () =>
    runChange(
      home,
      async () => {
        await core.endTimeout({ communityId, userId })
        return tr.timeoutEnded(name)
      },
      (error) => tr.timeoutChangeFailed({ member: name, error }),
    )

  const blocked = home.data.blocked.has(userId)
  return actionsOf(
    botKind !== 'webhook' && {
      key: 'message',
      label: tr.memberMessage,
      icon: <MessageIcon />,
      run: () => messageMember(home, communityId, userId),
    },
    {
      key: blocked ? 'unblock' : 'block',
      label: blocked ? tr.memberUnblock : tr.memberBlock,
      icon: <BlockIcon />,
      run: () => block(!blocked),
    },
    { key: 'report', label: tr.reportSend, icon: <ReportIcon />, run: report },
    member.canTimeout &&
      inTimeout(member) && {
        key: 'untimeout',
        label: tr.timeoutEnd,
        icon: <TimeoutIcon />,
        run: endTimeout,
        startsGroup: true,
      },
    member.canMakeOwner && {
      key: 'owner',
      label: tr.memberMakeOwner,
      icon: <OwnerIcon />,
      run: handOver,
      startsGroup: true,
    },
    member.canKick && {
      key: 'kick',
      label: tr.memberKickConfirm,
      icon: <KickIcon />,
      run: () => remove(false),
      danger: true,
    },
    member.canBan && {
      key: 'ban',
      label: tr.memberBan,
      icon: <BanIcon />,
      run: () => remove(true),
      danger: true,
    },
  )
}
