/** A player at a poker table: their cards, their name and chips, and what they did last. */
import type { ReactNode } from 'react'
import type { PokerPlayer } from '../../../games/model/poker_view'
import type { Player } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { Avatar } from '../../parts/avatar'
import { formatChips } from '../pieces/chip_amount'
import { ChipDisc } from '../pieces/chips'
import { PlayingCard } from '../pieces/playing_card'
import { heightOfCard } from './felt_plan'
import style from './poker_seat.module.css'
import { handDescription, seatStatus } from './poker_texts'

/**
 * The two objects describe the same seat: player gives the account and name, poker the chips,
 * cards and last move.
 */
interface SeatProps {
  readonly player: Player
  readonly poker: PokerPlayer
  readonly isToAct: boolean
  readonly small: boolean
}

interface NamePlateProps extends SeatProps {
  readonly name: string
  /** Shown instead of the person's picture. */
  readonly cards?: ReactNode
  readonly children?: ReactNode
}

/**
 * A player without chips is marked like one who has folded. Someone who is all in or waiting for
 * the next hand is not.
 */
const hasFolded = ({ status }: PokerPlayer) => status === 'folded' || status === 'out'

/**
 * Shared by both kinds of seat. The name comes separately from player, because the person's own
 * plate adds a suffix to it. SeatBox passes false for cards when there is nothing to show on the
 * plate, and then the picture takes their place.
 */
const NamePlate = ({ player, poker, isToAct, small, name, cards, children }: NamePlateProps) => (
  <div className={style.plate} data-to-act={isToAct} data-folded={hasFolded(poker)}>
    {cards || <Avatar id={player.account} name={player.name} size={small ? 26 : 44} />}
    <div className={style.who}>
      <div className={style.name}>{name}</div>
      <div className={style.chips}>
        <ChipDisc size={small ? 12 : 18} />
        {formatChips(poker.stack)}
      </div>
      {children}
    </div>
  </div>
)

interface SeatBoxProps extends SeatProps {
  readonly seat: number
  readonly isGone: boolean
  /** There is no room above the name plate. Hidden cards aren't shown, and open ones are on the plate. */
  readonly isNarrow: boolean
}

/**
 * Gathers one spoken label for the whole seat, then draws the cards above the plate or, in narrow
 * layouts, on it. The line below shows the name of the hand if there is one, and the status
 * otherwise, while the label has both.
 */
export const SeatBox = ({ seat, isGone, isNarrow, ...seatProps }: SeatBoxProps) => {
  const l = useL()
  const { player, poker, isToAct, small } = seatProps
  // Being away hides everything else, even that it is this player's turn.
  const status = isGone ? l.gamePlayerAway : seatStatus(l, poker, isToAct)
  const hand = poker.best && handDescription(l, poker.best)
  // Status and hand can be undefined. The filter drops them, so that no empty part is left between
  // the commas.
  const label = [player.name, l.gameChipCount(formatChips(poker.stack)), status, hand].filter(Boolean).join(', ')
  // Hidden cards are undefined entries in hole, so one known card is enough to count as open. An
  // empty hole is not open.
  const isOpen = poker.hole.some((code) => code !== undefined)
  // More than two cards are drawn at three quarters of the width. On a small seat, four cards are
  // 22.5 wide each, so the row takes 90 instead of 120.
  const width = (isNarrow ? 24 : small ? 30 : 44) * (poker.hole.length > 2 ? 0.75 : 1)
  // A function, because the same row goes to one of two places with a different class. Hidden
  // cards have no code to serve as a key, so their position does.
  const cards = (className: string | undefined) => (
    <div className={className}>
      {poker.hole.map((code, at) => (
        <PlayingCard key={code ?? at} code={code} width={width} />
      ))}
    </div>
  )
  return (
    <div role="img" aria-label={label} className={style.seat} data-key={`seat-${seat}`} data-small={small}>
      {!isNarrow && cards(isOpen ? style.openCards : style.cards)}
      <NamePlate {...seatProps} name={player.name} cards={isNarrow && isOpen && cards(style.cardsOnPlate)} />
      <div className={style.below}>
        <span className={style.status} data-accent={isToAct || hand !== undefined}>
          {hand ?? status}
        </span>
      </div>
    </div>
  )
}

export const EmptySeat = () => {
  const l = useL()
  return <div className={style.empty}>{l.gameEmptySeat}</div>
}

interface OwnSeatProps extends SeatProps {
  readonly cardWidth: number
}

/** The person's own seat, with larger cards. */
export const OwnSeat = ({ cardWidth, ...seatProps }: OwnSeatProps) => {
  const l = useL()
  const { player, poker, small } = seatProps
  const name = l.memberYouSuffix(player.name)
  const hand = poker.best && handDescription(l, poker.best)
  // The status is asked for with isToAct false, so the label never says that the person is
  // thinking. It tells their last move, a fold or the wait for the next hand instead.
  const label = [name, l.gameChipCount(formatChips(poker.stack)), hand, seatStatus(l, poker, false)]
  // while there are no cards, this says why
  const detail = hand ?? (poker.status === 'waiting' && l.pokerNextHand)
  // With more than two cards, each shrinks to 0.8 of the width. The least height below still goes
  // by the full cardWidth, so it is the same for both games.
  const width = cardWidth * (poker.hole.length > 2 ? 0.8 : 1)
  return (
    // the same height without cards, so that the felt above doesn't move when cards are dealt
    <div className={style.own} data-small={small} style={{ minHeight: cardWidth * heightOfCard }}>
      {poker.hole.map((code, at) => (
        <span key={code ?? at} data-key={`my-card-${at}`}>
          <PlayingCard code={code} width={width} />
        </span>
      ))}
      <div role="img" aria-label={label.filter(Boolean).join(', ')} className={style.ownPlate}>
        <NamePlate {...seatProps} name={name}>
          {detail && (
            <div className={style.hand} data-key="my-hand-name">
              {detail}
            </div>
          )}
        </NamePlate>
      </div>
    </div>
  )
}
