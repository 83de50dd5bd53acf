/** Asks which piece a pawn becomes that has crossed the board. */
import type { L } from '../../../l10n/gen/l'
import { useL } from '../../../l10n/use_l'
import { showDialog } from '../../../toolkit/launchers'
import { AppDialog } from '../../parts/app_dialog'
import { ChessGlyph } from '../pieces/chess_glyph'
import style from './choose_promotion.module.css'

/**
 * These lower-case letters are what the move carries for either colour, and their order is that of
 * the buttons. `as const` keeps them as literals, from which `Promotion` is made.
 */
const choices = ['q', 'r', 'b', 'n'] as const
type Promotion = (typeof choices)[number]

/**
 * The case of the letter holds the colour: "N" gives colour w and letter n, "n" gives b and n.
 */
export const pieceName = (l: L, piece: string) =>
  l.chessPieceName({ colourCode: piece === piece.toUpperCase() ? 'w' : 'b', pieceLetter: piece.toLowerCase() })

interface PromotionDialogProps {
  readonly isWhite: boolean
  readonly choose: (promotion: Promotion) => void
}

/**
 * `choose` is the dialog's own close function, so pressing a piece closes the dialog and hands
 * over the letter.
 */
const PromotionDialog = ({ isWhite, choose }: PromotionDialogProps) => {
  const l = useL()
  return (
    <AppDialog title={l.chessPromoteTo} closeLabel={l.actionCancel}>
      <div className={style.choices}>
        {choices.map((letter) => {
          // Upper case serves the picture and the label; `choose` still gets the lower-case
          // letter.
          const piece = isWhite ? letter.toUpperCase() : letter
          return (
            <button
              key={letter}
              type="button"
              data-key={`promote-${letter}`}
              aria-label={pieceName(l, piece)}
              className={style.choice}
              onClick={() => choose(letter)}
            >
              <ChessGlyph piece={piece} size={44} />
            </button>
          )
        })}
      </div>
    </AppDialog>
  )
}

/** Undefined if the person cancels. */
export const choosePromotion = (isWhite: boolean) =>
  showDialog<Promotion>((close) => <PromotionDialog isWhite={isWhite} choose={close} />, { floating: true })
