/** The channels of the open community: first those without a category, then each category with its own. */
import AddIcon from '@mui/icons-material/AddRounded'
import FoldedIcon from '@mui/icons-material/ChevronRightRounded'
import OpenIcon from '@mui/icons-material/ExpandMoreRounded'
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import { changeChannelList, shiftCategory, showCategoryMenu } from './channel_categories'
import { ChannelDragArea, DragItem, type ListItem } from './channel_drag'
import { moveChannel, moveWithKeys } from './channel_menu'
import { channelsOf } from './channel_order'
import { ChannelRow } from './channel_row'
import style from './channel_tree.module.css'
import { newChannel } from './community_actions'
import list from './home_list.module.css'
import { listKeys } from './home_list_keys'
import type { HomeScreenState } from './home_screen_state'

interface TreeProps {
  readonly home: HomeScreenState
  readonly community: core.CommunityView
}

/** With a mouse and the right to do so, everything in the list can be dragged. */
const mayDrag = ({ canManage }: core.CommunityView) => canManage && !layout.isNarrow

export const ChannelTree = observer(({ home, community }: TreeProps) => {
  const l = useL()
  const { communityId, canManage, categories } = community
  const rows = (
    <>
      <TreeItem
        community={community}
        item={{
          kind: 'heading',
          id: 'heading',
          name: l.channelListHeading,
          onDrop: ({ id }) => moveChannel(home, id, { categoryId: undefined, position: 0 }),
        }}
      >
        <div className={style.top}>
          <h3 className={list.heading}>{l.channelListHeading}</h3>
          {canManage && (
            <button
              type="button"
              data-key="new-channel"
              className={style.small}
              aria-label={l.channelNew}
              title={l.channelNew}
              onClick={() => newChannel(home)}
            >
              <AddIcon sx={{ fontSize: 18 }} />
            </button>
          )}
        </div>
      </TreeItem>
      <Channels home={home} community={community} />
      {home.collapse.of(communityId) &&
        categories.map((category) => (
          <Category key={category.categoryId} home={home} community={community} category={category} />
        ))}
    </>
  )
  return (
    <div role="tree" aria-label={l.channelListTitle} className={style.tree} {...listKeys}>
      {mayDrag(community) ? <ChannelDragArea>{rows}</ChannelDragArea> : rows}
    </div>
  )
})

interface TreeItemProps {
  readonly community: core.CommunityView
  readonly item: ListItem
  readonly children: ReactNode
}

const TreeItem = observer(({ community, item, children }: TreeItemProps) =>
  mayDrag(community) ? <DragItem item={item}>{children}</DragItem> : children,
)

const Channels = observer(({ home, community, categoryId }: TreeProps & { readonly categoryId?: number }) =>
  channelsOf(community, categoryId).map(
    (channel, position) =>
      channel.canView && (
        <TreeItem
          key={channel.channelId}
          community={community}
          item={{
            kind: 'channel',
            id: channel.channelId,
            name: channel.name,
            onDrop: ({ id }) => moveChannel(home, id, { categoryId, position }),
          }}
        >
          <ChannelRow home={home} channel={channel} />
        </TreeItem>
      ),
  ),
)

const Category = observer(({ home, community, category }: TreeProps & { readonly category: core.CategoryView }) => {
  const l = useL()
  const { communityId, canManage, categories } = community
  const { categoryId, name } = category
  const folded = home.collapse.of(communityId)?.has(categoryId) ?? false
  const Arrow = folded ? FoldedIcon : OpenIcon
  const onDrop = ({ kind, id }: ListItem) => {
    if (kind === 'channel') moveChannel(home, id, { categoryId, position: 0 })
    else {
      const position = categories.indexOf(category)
      changeChannelList(home, () => core.moveCategory({ communityId, categoryId: Number(id), position }))
    }
  }
  return (
    <>
      <TreeItem community={community} item={{ kind: 'category', id: String(categoryId), name, onDrop }}>
        <div className={style.category}>
          <button
            type="button"
            role="treeitem"
            data-row
            data-key={`category-${categoryId}`}
            tabIndex={-1}
            aria-expanded={!folded}
            className={style.fold}
            onClick={() => home.collapse.set(communityId, categoryId, !folded)}
            onKeyDown={(event) => {
              if (canManage) moveWithKeys(event, (step) => shiftCategory(home, community, category, step))
              if (event.key === 'ArrowLeft') home.collapse.set(communityId, categoryId, true)
              if (event.key === 'ArrowRight') home.collapse.set(communityId, categoryId, false)
            }}
            onContextMenu={(event) => {
              event.preventDefault()
              if (canManage) showCategoryMenu(home, community, category, { x: event.clientX, y: event.clientY })
            }}
          >
            <Arrow sx={{ fontSize: 16 }} />
            <span className={style.categoryName}>{name}</span>
          </button>
          {canManage && (
            <button
              type="button"
              tabIndex={-1}
              className={style.small}
              aria-label={l.categoryOptions}
              aria-haspopup="menu"
              title={l.categoryOptions}
              onClick={({ currentTarget }) => showCategoryMenu(home, community, category, currentTarget)}
            >
              <MoreIcon sx={{ fontSize: 16 }} />
            </button>
          )}
        </div>
      </TreeItem>
      {!folded && <Channels home={home} community={community} categoryId={categoryId} />}
    </>
  )
})
