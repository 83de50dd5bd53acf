/** The actions for the open channel. Each comes from its feature, and is left out if it doesn't apply. */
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
