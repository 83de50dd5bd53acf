/** A person's round picture. Without one it shows the first letter of their name on a colour made from their id. */
import { observer } from 'mobx-react-lite'
import { colorFromId, textOn } from '../palette'
import style from './avatar.module.css'
import { useAvatar } from './pictures'
import { SizedPicture } from './sized_picture'

interface AvatarProps {
  readonly id: string
  readonly name: string
  /** Its width in pixels. */
  readonly size: number
}

const letters = new Intl.Segmenter()

/** A letter with all its marks, or a whole emoji. */
const initialOf = (name: string) => {
  const [first] = letters.segment(name.trim())
  return first?.segment.toUpperCase() ?? '?'
}

/** Screen readers ignore it, since the name is always beside it. */
export const Avatar = observer(({ id, name, size }: AvatarProps) => {
  const bytes = useAvatar(id)
  const color = colorFromId(id)
  return (
    <span
      aria-hidden="true"
      className={style.avatar}
      style={{
        width: size,
        height: size,
        fontSize: size * 0.4,
        ...(!bytes && { background: color, color: textOn(color) }),
      }}
    >
      {bytes ? <SizedPicture bytes={bytes} width={size} height={size} /> : initialOf(name)}
    </span>
  )
})
