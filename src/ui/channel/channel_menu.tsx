/** What can be done with a channel from the channel list: muting it, and moving it where others find it. */
import DownIcon from '@mui/icons-material/ArrowDownwardRounded'
import UpIcon from '@mui/icons-material/ArrowUpwardRounded'
import CategoryIcon from '@mui/icons-material/DriveFileMoveOutlined'
import type { KeyboardEvent } from 'react'
import { channelMuteKey } from '../../background/mutes'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import type { HomeScreenState } from '../home/home_screen_state'
import { muteAction } from '../parts/mutes'
import { changeChannelList } from './channel_categories'
import { type ChannelPlace, last, placeBeside, placeBeyond, shownCategory } from './channel_order'
import { channelTitle } from './open_channel'

/**
 * Arranges a channel from its row in the channel list, by menu or by keyboard. Both ways first
 * work out a place from the community that is open, and hand it to one function that sends the
 * move to the core through changeChannelList. The menu is built anew at each opening, so its
 * entries carry places worked out at that moment, while a step by key works its place out when the
 * key is pressed. Choosing a category opens a second menu at the same spot as the first.
 */
export const moveChannel = (home: HomeScreenState, channelId: string, place: ChannelPlace) => {
  const { community: communityId } = home.place
  if (communityId !== undefined) changeChannelList(home, () => core.moveChannel({ communityId, channelId, ...place }))
}

/**
 * Up is -1 because positions grow downwards. Any other key, such as Enter, finds no step here and
 * is left alone.
 */
const steps: Readonly<Record<string, 1 | -1>> = { ArrowUp: -1, ArrowDown: 1 }

/** Alt with an arrow key moves a row of the channel list, for whoever may arrange it. */
export const moveWithKeys = (event: KeyboardEvent, move: (step: 1 | -1) => void) => {
  const step = steps[event.key]
  if (!event.altKey || step === undefined) return
  // Comes after the check, so that keys which move nothing keep their usual effect in the browser.
  event.preventDefault()
  move(step)
}

/** Moves a channel of the open community up or down, across the borders of categories. */
export const stepChannel = (home: HomeScreenState, channel: core.ChannelView, step: 1 | -1) => {
  const { currentCommunity: community } = home.place
  // Without an open community or the right to manage it, this is undefined or false, and nothing
  // is moved.
  const place = community?.canManage && placeBeyond(community, channel, step)
  if (place) moveChannel(home, channel.channelId, place)
}

export const showChannelMenu = (home: HomeScreenState, channel: core.ChannelView, at: Point | Element) => {
  const { currentCommunity: community } = home.place
  if (community) showMenu(at, channelActions(home, community, channel, at), channelTitle(channel))
}

const channelActions = (
  home: HomeScreenState,
  community: core.CommunityView,
  channel: core.ChannelView,
  at: Point | Element,
): readonly Action[] => {
  const { communityId, canManage, categories } = community
  const { channelId } = channel
  // A falsy place stands for a move that isn't possible, and then takes the place of the whole
  // menu entry below.
  const above = canManage && placeBeside(community, channel, -1)
  const below = canManage && placeBeside(community, channel, 1)
  return actionsOf(
    muteAction(channelMuteKey(communityId, channelId), channelTitle(channel)),
    above && {
      key: 'up',
      label: tr.channelMoveUp,
      icon: <UpIcon />,
      run: () => moveChannel(home, channelId, above),
    },
    below && {
      key: 'down',
      label: tr.channelMoveDown,
      icon: <DownIcon />,
      run: () => moveChannel(home, channelId, below),
    },
    canManage &&
      categories.length > 0 && {
        key: 'category',
        label: tr.channelMoveToCategory,
        icon: <CategoryIcon />,
        run: () => showCategoryChoice(home, community, channel, at),
      },
  )
}

/** The channel goes to the end of the chosen category. */
const showCategoryChoice = (
  home: HomeScreenState,
  community: core.CommunityView,
  channel: core.ChannelView,
  at: Point | Element,
) => {
  const inCategory = shownCategory(community, channel)
  // The first choice has no category id, which stands for being outside all categories. Its key
  // becomes "category-none", while an id of 0 would still give "category-0".
  const choices = [{ categoryId: undefined, name: tr.categoryNone }, ...community.categories]
  return showMenu(
    at,
    choices.map(({ categoryId, name }) => ({
      key: `category-${categoryId ?? 'none'}`,
      label: name,
      checked: categoryId === inCategory,
      run: () => {
        // Choosing the category that is already checked must do nothing, or the channel would jump
        // to its end.
        if (categoryId !== inCategory) moveChannel(home, channel.channelId, { categoryId, position: last })
      },
    })),
    channelTitle(channel),
  )
}
