/** A community's own emoji or stickers, to pick one. */
import { observer } from 'mobx-react-lite'
import type { EmojiItemView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { moveInGrid } from '../../toolkit/grid_keys'
import style from './community_emoji_grid.module.css'
import { CommunityEmojis } from './community_emojis'
import { EmojiPicture } from './emoji_picture'

/** The space around each picture in its tile, in pixels. */
const pictureMargin = 6

interface CommunityEmojiGridProps {
  readonly communityId: string
  readonly kind: 'emoji' | 'sticker'
  /** The height of a tile in pixels. Its width may be 2 less, if another column fits then. */
  readonly tileSize: number
  readonly onPick: (item: EmojiItemView) => void
}

export const CommunityEmojiGrid = observer(({ communityId, kind, tileSize, onPick }: CommunityEmojiGridProps) => {
  const l = useL()
  const items = CommunityEmojis.usableItems(communityId, kind)
  if (items.length === 0) {
    return <p className={style.empty}>{kind === 'sticker' ? l.emojiNoStickersYet : l.emojiNoOwnEmojiYet}</p>
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons get the keys
    <div
      className={style.grid}
      style={{ gridTemplateColumns: `repeat(auto-fill, minmax(${tileSize - 2}px, 1fr))`, gridAutoRows: tileSize }}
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
          <EmojiPicture communityId={communityId} item={item} size={tileSize - 2 * pictureMargin} />
        </button>
      ))}
    </div>
  )
})
