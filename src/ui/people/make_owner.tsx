/** Hands a community over to one of its members. */
import OwnerIcon from '@mui/icons-material/WorkspacePremiumOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'
import { confirm } from '../parts/confirmation'

/**
 * Asks first and sends the request only after a yes. Both names are taken from the views passed in
 * when the menu was built, so the question and the notices name the same member and community.
 */
const handOver = async (
  home: HomeScreenState,
  { communityId, name: community }: core.CommunityView,
  { userId, name }: core.MemberView,
) => {
  const sure = await confirm({
    title: tr.memberMakeOwnerAsk(name),
    explanation: tr.memberMakeOwnerExplain({ name, community }),
    yes: tr.memberMakeOwnerConfirm,
  })
  if (!sure) return
  await home.change(
    () => core.transferOwnership({ communityId, userId }),
    (error) => tr.memberChangeFailed({ name, error }),
    tr.memberOwnsNow({ name, community }),
  )
}

/**
 * The flag on the member view alone decides whether the entry exists: if it isn't set the result
 * is false, and the menu leaves the entry out.
 */
export const makeOwnerAction = (
  home: HomeScreenState,
  community: core.CommunityView,
  member: core.MemberView,
): Action | false =>
  member.canMakeOwner && {
    key: 'owner',
    label: tr.memberMakeOwner,
    icon: <OwnerIcon />,
    run: () => handOver(home, community, member),
    startsGroup: true,
  }
