/** Leaves a community. Owners can't leave; they are told to hand it over first. */
import LeaveIcon from '@mui/icons-material/LogoutRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showDialog } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { confirm } from '../parts/confirmation'

/**
 * Only a text: nothing in it calls the core, so the owner stays a member.
 */
const tellOwner = (name: string) =>
  showDialog(
    () => (
      <AppDialog title={tr.communityLeaveConfirm(name)} width={420} focusButton>
        <p className={dialog.text}>{tr.communityLeaveOwner(name)}</p>
      </AppDialog>
    ),
    { floating: true },
  )

/** Asks, then leaves the community or group; `yes` is the label of the button. */
export const leave = async (home: HomeScreenState, { communityId, name, kind }: core.CommunityView, yes: string) => {
  const sure = await confirm({
    title: tr.communityLeaveConfirm(name),
    explanation: kind === 'community' ? tr.communityLeaveExplain : tr.groupLeaveExplain,
    yes,
    danger: true,
  })
  if (!sure) return
  // Comes after the confirmation, so cancelling leaves the view as it is.
  if (kind !== 'community') home.friends.showInsteadOf(communityId)
  // The request is handed over as a function, so `place.leave` decides when it starts.
  // `home.change` gets the request, the text for a failure and the text for success.
  await home.place.leave(communityId, () =>
    home.change(
      () => core.leaveCommunity({ communityId }),
      (error) => tr.communityLeaveFailed({ community: name, error }),
      tr.communityLeft(name),
    ),
  )
}

/**
 * False for groups and other kinds, which get no such entry. `leave` itself doesn't look at
 * `isOwner`: the check is in `run` below, which sends owners to `tellOwner` instead.
 */
export const leaveAction = (home: HomeScreenState, community: core.CommunityView): Action | false =>
  community.kind === 'community' && {
    key: 'menu-leave-community',
    label: tr.communityLeave,
    icon: <LeaveIcon />,
    run: () => (community.isOwner ? tellOwner(community.name) : leave(home, community, tr.communityLeave)),
    danger: true,
    startsGroup: true,
  }
