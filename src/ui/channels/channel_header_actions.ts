/** What can be done with the open channel as a whole. Each entry lives with its feature and says when it applies. */
import { type Action, actionsOf } from '../../toolkit/actions'
import { pinsAction } from '../chat/pins'
import { searchAction } from '../chat/search_messages'
import { followAction } from '../follows/follow_channel'
import { closeConversationAction, leaveConversationAction } from '../people/leave_conversation'
import type { ChannelContext } from './channel_context'
import { muteChannelAction } from './channel_mute'
import { channelSettingsAction } from './channel_settings_action'
import { slowModeAction } from './slow_mode'

export const channelHeaderActions = (context: ChannelContext): readonly Action[] =>
  actionsOf(
    searchAction(context),
    pinsAction(context),
    followAction(context),
    muteChannelAction(context),
    slowModeAction(context),
    channelSettingsAction(context),
    closeConversationAction(context.home, context.community),
    leaveConversationAction(context.home, context.community),
  )
