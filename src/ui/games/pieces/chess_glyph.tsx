/** Draws a chess piece. Capital letters stand for White's pieces. */
import style from './chess_glyph.module.css'

const glyphs: Readonly<Record<string, string>> = { k: '♚', q: '♛', r: '♜', b: '♝', n: '♞', p: '♟' }

export const ChessGlyph = ({ piece, size }: { readonly piece: string; readonly size: number | string }) => {
  const kind = piece.toLowerCase()
  return (
    <span aria-hidden="true" className={piece === kind ? style.black : style.white} style={{ fontSize: size }}>
      {glyphs[kind] ?? '?'}
    </span>
  )
}
