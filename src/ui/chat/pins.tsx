/** The buttons that open a channel's pinned messages. */
import PinIcon from '@mui/icons-material/PushPinOutlined'
import PinnedIcon from '@mui/icons-material/PushPinRounded'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { type ChannelContext, placeName } from '../channels/channel_context'
import { IconAction } from '../parts/icon_action'
import { goToMessage } from './go_to_message'

/**
 * The dialog settles with the chosen pin, or with nothing when it is closed without a choice. A
 * pin brings its own message fields, and the ids of this channel are added after the spread, so
 * they win over fields of the same name.
 */
const openPins = async (context: ChannelContext) => {
  const { home, community, channel } = context
  const { communityId } = community
  const { channelId } = channel
  const { showPinsDialog } = await import('../messages/pins_dialog')
  const pin = await showPinsDialog({ communityId, channelId, name: placeName(context), ownId: home.me })
  if (pin) await goToMessage(home, { ...pin, communityId, channelId, direct: home.place.inDirect })
  // messages may have been unpinned in the dialog
  else await home.data.reload()
}

/**
 * Shared by the action and the button so that both look alike: filled from 1 pin on, outlined at
 * 0.
 */
const iconFor = ({ channel }: ChannelContext) => (channel.pinCount > 0 ? <PinnedIcon /> : <PinIcon />)

/**
 * Uses `tr`, since this is a plain function and can't call the hook that `PinsButton` uses.
 */
export const pinsAction = (context: ChannelContext): Action => ({
  key: 'info-pins',
  label: tr.pinsTitle,
  icon: iconFor(context),
  run: () => openPins(context),
})

export const PinsButton = (context: ChannelContext) => (
  <IconAction data-key="pins" label={useL().pinsTitle} onClick={() => openPins(context)}>
    {iconFor(context)}
  </IconAction>
)
