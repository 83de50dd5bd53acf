/** A community's own emoji or stickers, to pick one. */
import { observer } from 'mobx-react-lite'
import type { EmojiItemView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { moveInGrid } from '../../toolkit/grid_keys'
import style from './community_emoji_grid.module.css'
import { CommunityEmojis } from './community_emojis'
import { EmojiPicture } from './emoji_picture'

interface CommunityEmojiGridProps {
  readonly communityId: string
  readonly kind: 'emoji' | 'sticker'
  /** The largest width of a tile. */
  readonly tile: number
  readonly onPick: (item: EmojiItemView) => void
}

export const CommunityEmojiGrid = observer(({ communityId, kind, tile, onPick }: CommunityEmojiGridProps) => {
  const l = useL()
  const items = CommunityEmojis.itemsOfKind(communityId, kind)
  if (items.length === 0) {
    return <p className={style.empty}>{kind === 'sticker' ? l.emojiNoStickersYet : l.emojiNoOwnEmojiYet}</p>
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons get the keys
    <div
      className={style.grid}
      style={{ gridTemplateColumns: `repeat(auto-fill, minmax(${tile - 2}px, 1fr))`, gridAutoRows: tile }}
      onKeyDown={moveInGrid}
    >
      {items.map((item, index) => (
        <button
          key={item.id}
          type="button"
          data-key={`community-${kind}-${item.name}`}
          tabIndex={index === 0 ? 0 : -1}
          onClick={() => onPick(item)}
        >
          <EmojiPicture communityId={communityId} item={item} size={tile - 12} />
        </button>
      ))}
    </div>
  )
})
