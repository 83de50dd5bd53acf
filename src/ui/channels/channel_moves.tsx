/** Moves channels in the channel list: by menu, with the keyboard, or into another category. */
import DownIcon from '@mui/icons-material/ArrowDownwardRounded'
import UpIcon from '@mui/icons-material/ArrowUpwardRounded'
import CategoryIcon from '@mui/icons-material/DriveFileMoveOutlined'
import type { KeyboardEvent } from 'react'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import type { HomeScreenState } from '../home/home_screen_state'
import { type ChannelContext, channelTitle } from './channel_context'
import { atEnd, type ChannelPosition, positionInCategory, positionInList, shownCategory } from './channel_order'

/**
 * Changes where a channel stands in the channel list. The menu actions and the keyboard each work
 * out a target position and pass it to one function, which sends it to the core through
 * home.change, with a text for failure. The keyboard asks for a position in the whole list, the
 * menu for one within the category, so only the keys carry a channel over a category's border step
 * by step.
 */
export const moveChannel = (home: HomeScreenState, channelId: string, to: ChannelPosition) => {
  const { communityId } = home.place
  if (communityId === undefined) return
  home.change(() => core.moveChannel({ communityId, channelId, ...to }), tr.channelListChangeFailed)
}

const steps: Readonly<Record<string, 1 | -1>> = { ArrowUp: -1, ArrowDown: 1 }

/** Handles Alt with an arrow key on a row of the channel list, which moves the row. */
export const moveWithKeys = (event: KeyboardEvent, move: (step: 1 | -1) => void) => {
  // Keys other than the two arrows give undefined, which ends the handling below.
  const step = steps[event.key]
  if (!event.altKey || step === undefined) return
  // Stops the browser's own reaction to the key, and only for keys that are handled here.
  event.preventDefault()
  move(step)
}

/** Moves a channel of the open community up or down, also into the next category. */
export const stepChannel = (home: HomeScreenState, channel: core.ChannelView, step: 1 | -1) => {
  const { currentCommunity: community } = home.place
  // Is false or undefined if the person can't manage the community, no community is open or there
  // is no position to go to.
  const to = community?.canManage && positionInList(community, channel, step)
  if (to) moveChannel(home, channel.channelId, to)
}

export const moveUpAction = ({ home, community, channel }: ChannelContext): Action | undefined => {
  // Worked out when the menu is built. If it is undefined, the action is undefined too, and the
  // menu has no such entry.
  const above = community.canManage ? positionInCategory(community, channel, -1) : undefined
  return (
    above && {
      key: 'up',
      label: tr.channelMoveUp,
      icon: <UpIcon />,
      run: () => moveChannel(home, channel.channelId, above),
    }
  )
}

export const moveDownAction = ({ home, community, channel }: ChannelContext): Action | undefined => {
  const below = community.canManage ? positionInCategory(community, channel, 1) : undefined
  return (
    below && {
      key: 'down',
      label: tr.channelMoveDown,
      icon: <DownIcon />,
      run: () => moveChannel(home, channel.channelId, below),
    }
  )
}

/** Lets the person choose a category, and moves the channel to its end. */
const showCategoryChoice = ({ home, community, channel }: ChannelContext, at: Point | Element) => {
  const inCategory = shownCategory(community, channel)
  // "None" has an undefined id, so it can be compared with the shown category like the others, and
  // is checked for a channel outside all categories.
  const choices = [{ categoryId: undefined, name: tr.categoryNone }, ...community.categories]
  return showMenu(
    at,
    choices.map(({ categoryId, name }) => ({
      key: `category-${categoryId ?? 'none'}`,
      label: name,
      checked: categoryId === inCategory,
      run: () => {
        // Skipped for the present category, as the move would otherwise put the channel at its
        // end.
        if (categoryId !== inCategory) moveChannel(home, channel.channelId, { categoryId, position: atEnd })
      },
    })),
    channelTitle(channel),
  )
}

/**
 * Without categories the only choice would be "none", so the action is left out. The right to
 * manage is checked here, and not again when the choice is shown.
 */
export const moveToCategoryAction = (context: ChannelContext, at: Point | Element): Action | false =>
  context.community.canManage &&
  context.community.categories.length > 0 && {
    key: 'category',
    label: tr.channelMoveToCategory,
    icon: <CategoryIcon />,
    run: () => showCategoryChoice(context, at),
  }
