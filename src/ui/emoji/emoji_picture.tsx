/**
 * An emoji or sticker of a community. It has its full size before its picture is loaded, so that the text around it doesn't
 * move.
 */
import BrokenIcon from '@mui/icons-material/BrokenImageOutlined'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { motionReduced } from '../../toolkit/motion'
import { FetchedPictures, useFetchedPicture } from '../parts/fetched_pictures'
import { SizedPicture } from '../parts/sized_picture'
import style from './emoji_picture.module.css'
import type { EmojiOf } from './emoji_token'

/** Animated items have a second, still picture, which has an entry of its own. */
const pictures = new FetchedPictures({ maxBytes: 24 * 1024 * 1024, maxEntries: 300 })

interface EmojiPictureProps {
  readonly communityId: string
  readonly item: core.EmojiItemView
  /** Its width in pixels. */
  readonly size: number
}

export const EmojiPicture = observer(({ communityId, item, size }: EmojiPictureProps) => {
  const { id, kind, name, animated } = item
  const still = animated && motionReduced()
  const { bytes, broken, markBroken } = useFetchedPicture(pictures, `${communityId}/${id}:${still}`, () =>
    core.emojiPicture({ communityId, itemId: id, still }),
  )
  const label = kind === 'sticker' ? name : `:${name}:`
  return (
    <span role="img" aria-label={label} data-tip={label} className={style.emoji} style={{ width: size, height: size }}>
      {broken ? (
        <BrokenIcon sx={{ fontSize: size * 0.7, color: 'var(--muted-text)' }} />
      ) : (
        bytes && <SizedPicture bytes={bytes} width={size} height={size} fit="contain" onBroken={markBroken} />
      )}
    </span>
  )
})

/** Returns the function with which texts and reactions draw the community's emoji. */
export const emojiDrawer = (communityId: string, view: core.CommunityEmojiView): EmojiOf => {
  const items = new Map(view.items.flatMap((item) => (item.kind === 'emoji' ? [[item.name, item]] : [])))
  return (name, size) => {
    const item = items.get(name)
    return item && <EmojiPicture key={item.id} communityId={communityId} item={item} size={size} />
  }
}
