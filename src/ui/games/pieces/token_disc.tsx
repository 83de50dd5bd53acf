/** Draws a token: its picture or label on a disc or a rounded square. */
import type { GamePicture, TokenKind } from '../../../games/model/objects'
import { textOn } from '../../palette'
import { cssColor } from '../css_color'
import { SheetPicture } from './sheet_picture'
import style from './token_disc.module.css'

interface TokenDiscProps {
  readonly token: TokenKind
  /** Without it, the token's own size. */
  readonly size?: number
  /** Without it, the token's label is drawn. */
  readonly picture?: GamePicture
  /** The token is hidden from players, and drawn paler. */
  readonly dimmed?: boolean
}

export const TokenDisc = ({ token, size = token.size, picture, dimmed }: TokenDiscProps) => {
  const color = cssColor(token.color)
  return (
    <span
      className={style.token}
      data-disc={token.disc}
      data-dimmed={dimmed}
      style={{
        width: size,
        height: size,
        fontSize: size * 0.42,
        borderWidth: size * 0.07,
        ...(picture ? { background: 'black' } : { background: color, color: textOn(color) }),
      }}
    >
      {picture ? <SheetPicture picture={picture} /> : token.label.slice(0, 2)}
    </span>
  )
}
