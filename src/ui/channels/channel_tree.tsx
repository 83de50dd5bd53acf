/** The channels of the open community: first those without a category, then each category with its own. */
import AddIcon from '@mui/icons-material/AddRounded'
import FoldedIcon from '@mui/icons-material/ChevronRightRounded'
import OpenIcon from '@mui/icons-material/ExpandMoreRounded'
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import { observer } from 'mobx-react-lite'
import { Fragment, type ReactNode } from 'react'
import { isChannelMuted } from '../../background/mutes'
import type * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import { listKeys } from '../../toolkit/list_keys'
import { atPointer } from '../../toolkit/point'
import { EventRows } from '../events/event_rows'
import { ChannelTables } from '../games/table_list'
import type { HomeScreenState } from '../home/home_screen_state'
import list from '../parts/home_list.module.css'
import { IconAction } from '../parts/icon_action'
import { UnreadBadge } from '../parts/unread_badge'
import { RowJoin } from '../voice/join_voice'
import { ChannelPeople } from '../voice/voice_people'
import { moveCategory, showCategoryMenu, stepCategory } from './channel_categories'
import { ChannelDragArea, DragItem, type ListItem } from './channel_drag'
import { moveChannel, moveWithKeys } from './channel_moves'
import { channelsOf } from './channel_order'
import { ChannelRow, type ChannelRowProps } from './channel_row'
import style from './channel_tree.module.css'
import { newChannel } from './new_channel'

interface TreeProps {
  readonly home: HomeScreenState
  readonly community: core.CommunityView
}

/** Rows can be dragged by people who may manage the community, but not on narrow screens. */
const mayDrag = ({ canManage }: core.CommunityView) => canManage && !layout.isNarrow

/**
 * Builds every row as an element first and then decides on the frame around them. `channelsIn`
 * makes the rows of one group, `withDragging` wraps each row if it can be dragged, and `rows`
 * strings the groups together. What a drop does is fixed here, in the `onDrop` of each target; the
 * handlers pass the move on and don't reorder anything themselves.
 */
export const ChannelTree = observer(({ home, community }: TreeProps) => {
  const l = useL()
  const { communityId, canManage, categories } = community
  // Undefined as long as the folded categories aren't known. The heading and the channels at the
  // top are shown even then.
  const foldedCategories = home.collapse.foldedIn(communityId)
  // Both branches carry the same key, by which React recognises a row after a move. Channels and
  // categories end up in one array, so their ids must differ from each other too. `DragItem` and
  // `Fragment` are different element types: when `mayDrag` changes, for instance as the window
  // gets narrow, the rows are mounted anew.
  const withDragging = (item: ListItem, row: ReactNode) =>
    mayDrag(community) ? (
      <DragItem key={item.id} item={item}>
        {row}
      </DragItem>
    ) : (
      <Fragment key={item.id}>{row}</Fragment>
    )
  // Hidden channels are dropped inside `map`, not filtered out before it, so `position` still
  // counts them. With a, a hidden channel and b, the row of b has position 2, the same as in
  // `positionInCategory`. Filtering first would give 1, and a drop on b would lead to the wrong
  // place. React renders nothing for the `false` left behind. Without an argument the group is the
  // top of the list.
  const channelsIn = (categoryId?: number) =>
    channelsOf(community, categoryId).map(
      (channel, position) =>
        channel.canView &&
        withDragging(
          {
            kind: 'channel',
            id: channel.channelId,
            name: channel.name,
            list: `channels-${categoryId}`,
            position,
            // `id` belongs to the dropped row, `categoryId` and `position` to this one. That is
            // how a drop can also move a channel into another category: `general` dropped on the
            // first channel of category 1 goes to category 1, position 0.
            onDrop: ({ id }) => moveChannel(home, id, { categoryId, position }),
          },
          channel.isVoice ? (
            <VoiceChannel home={home} channel={channel} />
          ) : (
            <ChannelRow home={home} channel={channel} />
          ),
        ),
    )
  // The heading is wrapped like a row so that it can receive drops, though it stands outside the
  // element with the role `tree`. It remains as a target when no channel is at the top, which
  // would otherwise leave nothing to drop on there.
  const heading = withDragging(
    {
      kind: 'heading',
      id: 'heading',
      name: l.channelListHeading,
      list: 'heading',
      position: 0,
      // An undefined category means the top of the list, and 0 puts the channel before all others
      // there.
      onDrop: ({ id }) => moveChannel(home, id, { categoryId: undefined, position: 0 }),
    },
    <div className={style.top}>
      <h3 className={list.heading} data-tip={mayDrag(community) ? l.channelListDragHint : undefined}>
        {l.channelListHeading}
      </h3>
      {canManage && (
        <IconAction data-key="new-channel" label={l.channelNew} onClick={() => newChannel(home)}>
          <AddIcon />
        </IconAction>
      )}
    </div>,
  )
  // One flat list, so that a row which moves to another category stays the same element and keeps the focus.
  const rows = [
    ...channelsIn(),
    // until it is known which categories are folded, none is shown
    ...(foldedCategories ? categories : []).flatMap((category, position) => [
      withDragging(
        {
          kind: 'category',
          id: String(category.categoryId),
          name: category.name,
          list: 'categories',
          position,
          // The whole item is passed on, not just its id, since channels and categories have
          // different effects here.
          onDrop: (dropped) => dropOnCategory(home, category, position, dropped),
        },
        <CategoryHeading home={home} community={community} category={category} />,
      ),
      ...(foldedCategories?.has(category.categoryId) ? [] : channelsIn(category.categoryId)),
    ]),
  ]
  const tree = (
    <>
      <EventRows home={home} community={community} />
      {heading}
      <div role="tree" aria-label={l.channelListTitle} className={style.tree} {...listKeys}>
        {rows}
      </div>
    </>
  )
  // The area for dragging depends on the same condition as the `DragItem` around each row. Change
  // both together, or items are rendered without their area.
  return <div className={style.scroll}>{mayDrag(community) ? <ChannelDragArea>{tree}</ChannelDragArea> : tree}</div>
})

/** A voice channel with a button to join, the people in it and their games. */
const VoiceChannel = ({ home, channel }: ChannelRowProps) => (
  <>
    <div role="none" className={style.voice}>
      <ChannelRow home={home} channel={channel} />
      <RowJoin home={home} channel={channel} />
    </div>
    <ChannelPeople home={home} channel={channel} />
    <ChannelTables home={home} channel={{ community: home.place.communityId ?? '', channel: channel.channelId }} />
  </>
)

/** Drops a row on a category: a channel becomes its first channel, another category takes its position. */
const dropOnCategory = (
  home: HomeScreenState,
  { categoryId }: core.CategoryView,
  position: number,
  { kind, id }: ListItem,
) => {
  // A channel goes to the start of the category, whatever the category's own position. For a
  // category, `Number` reverses the `String(categoryId)` of its item, so `'4'` becomes 4 again.
  if (kind === 'channel') moveChannel(home, id, { categoryId, position: 0 })
  else moveCategory(home, Number(id), position)
}

interface CategoryProps extends TreeProps {
  readonly category: core.CategoryView
}

/**
 * Folding isn't kept here but in `home.collapse`, which `ChannelTree` reads as well: one call to
 * `setFolded` turns the arrow and also removes or brings back the channel rows below. The context
 * menu and the button next to the heading open the same menu, and both need `canManage`.
 */
const CategoryHeading = observer(({ home, community, category }: CategoryProps) => {
  const l = useL()
  const { communityId, canManage } = community
  const { categoryId, name } = category
  // The fallback covers folding that isn't known yet. `ChannelTree` renders no categories in that
  // state.
  const folded = home.collapse.foldedIn(communityId)?.has(categoryId) ?? false
  // Takes the wanted state instead of toggling, because the arrow keys each stand for one
  // direction. Only the click reverses the present state.
  const setFolded = (fold: boolean) => home.collapse.setFolded(communityId, categoryId, fold)
  const Arrow = folded ? FoldedIcon : OpenIcon
  return (
    <div className={style.category}>
      <button
        type="button"
        role="treeitem"
        data-row
        data-key={`category-${categoryId}`}
        tabIndex={-1}
        aria-expanded={!folded}
        className={style.fold}
        onClick={() => setFolded(!folded)}
        onKeyDown={(event) => {
          // The step moves the category itself, not the focus. Left and right are handled
          // separately below.
          moveWithKeys(event, (step) => stepCategory(home, category, step))
          // Pressing left on a folded category leaves it folded.
          if (event.key === 'ArrowLeft') setFolded(true)
          if (event.key === 'ArrowRight') setFolded(false)
        }}
        onContextMenu={atPointer((at) => canManage && showCategoryMenu(home, category, at))}
      >
        <Arrow sx={{ fontSize: '1rem' }} />
        <span className={style.categoryName} data-tip={name}>
          {name}
        </span>
        {folded && <UnreadWithin community={community} category={category} />}
      </button>
      {canManage && (
        <IconAction
          data-key={`category-menu-${categoryId}`}
          // only for the pointer: for screen readers the heading has the same menu
          aria-hidden="true"
          label={l.categoryOptions}
          tabIndex={-1}
          onClick={({ currentTarget }) => showCategoryMenu(home, category, currentTarget)}
        >
          <MoreIcon />
        </IconAction>
      )}
    </div>
  )
})

/** The unread messages in a folded category, whose channels are hidden. */
const UnreadWithin = observer(({ community, category }: Omit<CategoryProps, 'home'>) => {
  // Channels that the person can't see or has muted don't count. If three channels have 2 unread
  // messages each, and one is hidden and another muted, the badge gets 2, not 6.
  const channels = channelsOf(community, category.categoryId).filter(
    ({ canView, channelId }) => canView && !isChannelMuted(community.communityId, channelId),
  )
  // Both sums start from 0, so a category with no channel left after filtering gives 0 instead of
  // an error from `reduce`.
  return (
    <UnreadBadge
      count={channels.reduce((sum, { unreadCount }) => sum + unreadCount, 0)}
      mentions={channels.reduce((sum, { mentionCount }) => sum + mentionCount, 0)}
    />
  )
})
