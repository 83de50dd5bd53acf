/** Lets people follow an announcement channel: its announcements are then copied into a channel of another community. */
import FollowIcon from '@mui/icons-material/AddAlertOutlined'
import { observer } from 'mobx-react-lite'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import type { ChannelContext } from '../channels/channel_context'
import { IconAction } from '../parts/icon_action'

/** The `kind` of a voice channel means nothing. */
const announces = ({ community, channel }: ChannelContext) =>
  community.kind === 'community' && channel.kind === 'announcement' && !channel.isVoice

const followChannel = async ({ community, channel }: ChannelContext) => {
  const { communityId } = community
  const { channelId, name } = channel
  const { showFollowDialog } = await import('./follow_dialog')
  if (await showFollowDialog({ communityId, channelId, name })) showNotice(tr.followDone(name))
}

export const followAction = (context: ChannelContext): Action | false =>
  announces(context) &&
  !context.channel.encrypted && {
    key: 'info-follow',
    label: tr.channelFollow,
    icon: <FollowIcon />,
    run: () => followChannel(context),
  }

/** Not on narrow screens: there the channel's details have this action. */
export const FollowButton = observer((context: ChannelContext) => {
  const l = useL()
  const { encrypted } = context.channel
  if (layout.isNarrow || !announces(context)) return null
  return (
    <IconAction
      data-key="follow-channel"
      label={encrypted ? l.followNotPossible : l.channelFollow}
      disabled={encrypted}
      onClick={() => followChannel(context)}
    >
      <FollowIcon />
    </IconAction>
  )
})
