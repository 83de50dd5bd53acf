/** Draws a playing card of any width, face up or face down. */
import type { GamePicture } from '../../../games/model/objects'
import { useL } from '../../../l10n/use_l'
import { cardName, cardNames, isRedSuit, parseCardCode, rankLabel } from './card_name'
import style from './playing_card.module.css'
import { SheetPicture } from './sheet_picture'
import { inkOf, SuitIcon, SuitShape } from './suit_icon'

interface PlayingCardProps {
  /** Undefined if the card lies face down or the person may not know it. Then its back is shown. */
  readonly code: string | undefined
  readonly width: number
  /** The picture of the side that is visible. */
  readonly picture?: GamePicture
}

/** Narrower cards have larger signs, so that they stay readable. */
const smallWidth = 40

const Face = ({ code, small }: { readonly code: string; readonly small: boolean }) => {
  const l = useL()
  const card = parseCardCode(code)
  return (
    <svg viewBox="0 0 100 140" className={style.signs} aria-hidden="true">
      {card ? (
        <g fill={inkOf(card.suit)}>
          <text className={small ? style.largeRank : style.rank} x={small ? 7 : 10} y={small ? 52 : 36}>
            {rankLabel(card.rank)}
          </text>
          {small ? (
            <SuitShape suit={card.suit} x={34} y={72} size={60} />
          ) : (
            <SuitShape suit={card.suit} x={46} y={86} size={46} />
          )}
        </g>
      ) : (
        <>
          <path
            className={style.star}
            d="m50 37 6.2 14.6 15.8 1.3-12 10.4 3.6 15.4L50 70.5l-13.6 8.2 3.6-15.4-12-10.4 15.8-1.3Z"
          />
          <text className={style.joker} x="50" y="97">
            {l.freeTableJoker.toUpperCase()}
          </text>
        </>
      )}
    </svg>
  )
}

export const PlayingCard = ({ code, width, picture }: PlayingCardProps) => {
  const l = useL()
  const face = code !== undefined && <Face code={code} small={width < smallWidth} />
  if (!picture && !face) return <CardBack width={width} label={l.gameFaceDownCard} />
  return (
    <span role="img" aria-label={cardName(l, code)} className={style.face} style={{ width }}>
      {picture ? <SheetPicture picture={picture} /> : face}
    </span>
  )
}

interface CardBackProps {
  readonly width: number
  readonly color?: string
  /** The name for screen readers. Without it, they skip the card. */
  readonly label?: string
}

export const CardBack = ({ width, color = 'var(--card-back)', label }: CardBackProps) => (
  <span
    className={style.back}
    style={{ width, color }}
    {...(label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true })}
  />
)

/** Cards within a line of text, as high as its letters. */
export const CardsInline = ({ codes }: { readonly codes: readonly string[] }) => {
  const l = useL()
  return (
    <span role="img" aria-label={cardNames(l, codes)} className={style.inline}>
      {codes.map((code) => {
        const card = parseCardCode(code)
        return (
          card && (
            <span key={code}>
              {rankLabel(card.rank)}
              <SuitIcon
                suit={card.suit}
                size="0.95em"
                color={isRedSuit(card.suit) ? 'var(--danger)' : 'currentcolor'}
              />
            </span>
          )
        )
      })}
    </span>
  )
}
