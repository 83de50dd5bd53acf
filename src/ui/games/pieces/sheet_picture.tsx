/** A picture that fills its surroundings: a whole one, or one cell of a card sheet. */
import type { GamePicture } from '../../../games/model/objects'
import { SizedPicture } from '../../parts/sized_picture'
import style from './sheet_picture.module.css'

export const SheetPicture = ({ picture }: { readonly picture: GamePicture }) => {
  const { bytes, cols, rows, index } = picture
  if (cols * rows <= 1) return <SizedPicture bytes={bytes} />
  const sheet = {
    width: `${cols * 100}%`,
    height: `${rows * 100}%`,
    left: `${(index % cols) * -100}%`,
    top: `${Math.floor(index / cols) * -100}%`,
  }
  return (
    <span className={style.cell}>
      <span className={style.sheet} style={sheet}>
        <SizedPicture bytes={bytes} fit="fill" />
      </span>
    </span>
  )
}
