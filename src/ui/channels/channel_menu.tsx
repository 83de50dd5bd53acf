/** The menu of a channel in the channel list. Each action comes from its feature, and is left out if it doesn't apply. */
import type { ChannelView } from '../../core_bridge/core'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import type { HomeScreenState } from '../home/home_screen_state'
import { type ChannelContext, channelTitle } from './channel_context'
import { channelKindAction } from './channel_kind_dialog'
import { moveDownAction, moveToCategoryAction, moveUpAction } from './channel_moves'
import { muteChannelAction } from './channel_mute'
import { channelSettingsAction } from './channel_settings_action'
import { slowModeAction } from './slow_mode'

/**
 * Builds and opens the menu for one row of the channel list. The features decide for themselves
 * whether they have an action for the given context, and the order of the calls is the order of
 * the entries. The spot where the menu opens is also handed to the category action, which opens
 * its own menu there.
 */
const channelActions = (context: ChannelContext, at: Point | Element): readonly Action[] =>
  actionsOf(
    muteChannelAction(context),
    moveUpAction(context),
    moveDownAction(context),
    moveToCategoryAction(context, at),
    channelKindAction(context),
    slowModeAction(context),
    channelSettingsAction(context),
  )

export const showChannelMenu = (home: HomeScreenState, channel: ChannelView, at: Point | Element) => {
  const { currentCommunity: community } = home.place
  // The context is put together from the open community, so the channel must belong to it. With no
  // community open, no menu appears.
  if (community) showMenu(at, channelActions({ home, community, channel }, at), channelTitle(channel))
}
