/** The felt of a poker table: the board with the pots, the players around it, and the dealer's button. */
import type { PokerLog, PokerView } from '../../../games/model/poker_view'
import { isGone, mySeatIndex } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { useSize } from '../../../toolkit/use_size'
import { cardNames } from '../pieces/card_name'
import { formatChips } from '../pieces/chip_amount'
import { ChipDisc } from '../pieces/chips'
import { PlayingCard } from '../pieces/playing_card'
import { type FeltPlan, planFelt } from './felt_plan'
import style from './poker_felt.module.css'
import { EmptySeat, OwnSeat, SeatBox } from './poker_seat'
import type { PokerTableView } from './poker_table_state'
import { logText } from './poker_texts'

interface PokerFeltProps {
  readonly view: PokerTableView
  readonly isNarrow: boolean
  /** The window is low, so the person's own cards are smaller. */
  readonly isLow: boolean
}

/**
 * Chooses how the other players are drawn. Until the room has been measured, it stays empty. After
 * that it holds the oval if planFelt finds a plan, or else the row. The person's own seat is drawn
 * below either of them, and is left out for people who only watch.
 */
export const PokerFelt = ({ view, isNarrow, isLow }: PokerFeltProps) => {
  const [measured, size] = useSize()
  const { poker, seats } = view
  const mySeat = mySeatIndex(view)
  // The first seat has index 0, so this compares with undefined. A check for truthiness would
  // treat the person in that seat as a watcher.
  const me = mySeat === undefined ? undefined : seats[mySeat]
  const myPoker = mySeat === undefined ? undefined : poker.players.get(mySeat)
  // The person's own seat is left out of the check for overlaps because it isn't drawn on the
  // felt. For a watcher, every seat counts.
  const plan = size && planFelt(size, { seatCount: seats.length, isNarrow, hasOwnSeat: me !== undefined })
  const small = isNarrow || isLow
  return (
    <div className={style.room} data-narrow={isNarrow} inert={view.hostAway}>
      <div ref={measured} className={style.around}>
        {plan && <SeatsAroundOval view={view} plan={plan} isNarrow={isNarrow} />}
        {size && !plan && <SeatsInRow view={view} />}
      </div>
      {me && myPoker && (
        <OwnSeat
          player={me}
          poker={myPoker}
          isToAct={poker.toAct === mySeat}
          small={small}
          cardWidth={small ? 46 : 72}
        />
      )}
    </div>
  )
}

/**
 * The points of the plan are middles, and no half size is subtracted here, so an element placed
 * with these values has to be centred on them by its style.
 */
const leftTop = ({ x, y }: { readonly x: number; readonly y: number }) => ({ left: x, top: y })

interface SeatViewProps {
  readonly view: PokerTableView
  readonly seat: number
  readonly small: boolean
  readonly isNarrow: boolean
}

const SeatView = ({ view, seat, ...looks }: SeatViewProps) => {
  const { poker, seats } = view
  const player = seats[seat]
  const pokerPlayer = poker.players.get(seat)
  // The player comes from the table and their chips and cards from the poker game. If either is
  // missing, the seat is drawn as empty.
  if (!player || !pokerPlayer) return <EmptySeat />
  return (
    <SeatBox
      seat={seat}
      isGone={isGone(view, player)}
      player={player}
      poker={pokerPlayer}
      isToAct={poker.toAct === seat}
      {...looks}
    />
  )
}

interface AroundProps {
  readonly view: PokerTableView
  readonly plan: FeltPlan
  readonly isNarrow: boolean
}

/** The players around the oval. */
const SeatsAroundOval = ({ view, plan, isNarrow }: AroundProps) => {
  const { poker, seats } = view
  // This `small` comes from the plan and not from the window alone: on a wide felt, more than 6
  // seats are small whatever the room.
  const { oval, board, boardCard, seatWidth, small, seats: places } = plan
  // Undefined for a watcher, and then seat 0 is at the bottom. With 6 seats and the person in seat
  // 4, seat 1 gets place (1 - 4 + 6) % 6 = 3, opposite them. Without the added length, the
  // remainder would be -3, which is no index of the list.
  const mySeat = mySeatIndex(view)
  // clockwise from the person's own seat, which is at the bottom
  const placeOf = (seat: number) => places[(seat - (mySeat ?? 0) + seats.length) % seats.length]
  // hands are counted from 1: before the first one there is no dealer
  const button = poker.hand > 0 && placeOf(poker.button)?.button
  return (
    <>
      <div className={style.oval} style={{ ...leftTop(oval), width: oval.width, height: oval.height }} />
      <div className={style.middle} style={leftTop(board)}>
        <Board cards={poker.board} width={boardCard} />
        <div className={style.below}>
          <Pots poker={poker} />
        </div>
      </div>
      {seats.map((_, seat) => {
        const place = placeOf(seat)
        // The person's own seat is skipped because PokerFelt draws it below the felt. Its place is
        // still used for the dealer's button. For a watcher, mySeat is undefined and no seat is
        // skipped here.
        if (!place || seat === mySeat) return null
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a seat is its place
          <div key={seat} className={style.seat} data-edge={place.edge} style={{ ...leftTop(place), width: seatWidth }}>
            <SeatView view={view} seat={seat} small={small} isNarrow={isNarrow} />
          </div>
        )
      })}
      {button && <DealerButton place={leftTop(button)} />}
    </>
  )
}

/** Used if there is no room for an oval: the players in a row, with the board beside or below them. */
const SeatsInRow = ({ view }: Pick<PokerFeltProps, 'view'>) => {
  const { poker, seats } = view
  const mySeat = mySeatIndex(view)
  // Made once and used in one of two places: beside the player who has the button or, if that is
  // the person, next to the board, because their own seat isn't in the row.
  const button = <DealerButton place={{ left: '100%', top: 4 }} />
  // Empty seats are left out of the row, while the oval draws a place for each of them.
  return (
    <div className={style.together}>
      <div className={style.others}>
        {seats.map(
          (player, seat) =>
            player &&
            seat !== mySeat && (
              <div key={player.slot} className={style.other} data-in-row>
                <SeatView view={view} seat={seat} small isNarrow />
                {poker.button === seat && button}
              </div>
            ),
        )}
      </div>
      <div className={style.cloth}>
        <Board cards={poker.board} width={36} />
        <Pots poker={poker} />
        {poker.button === mySeat && button}
      </div>
    </div>
  )
}

/**
 * All five places are drawn from the start, so the board keeps its width while cards are dealt.
 */
const boardPlaces = [0, 1, 2, 3, 4]

const Board = ({ cards, width }: { readonly cards: readonly string[]; readonly width: number }) => {
  const l = useL()
  // The board is a single image for screen readers, named after all its cards. Without cards this
  // is false, and spreading false adds no attributes, so an empty board has no role or name.
  const spoken = cards.length > 0 && ({ role: 'img', 'aria-label': cardNames(l, cards) } as const)
  return (
    <div className={style.board} {...spoken}>
      {boardPlaces.map((place) => (
        <div key={place} data-key={`board-${place}`} className={style.boardPlace} style={{ width }}>
          {cards[place] && <PlayingCard code={cards[place]} width={width} />}
        </div>
      ))}
    </div>
  )
}

const Chips = ({ amount, size }: { readonly amount: number; readonly size: number }) => (
  <span className={style.chips}>
    <ChipDisc size={size} /> {formatChips(amount)}
  </span>
)

/** How much each winner of this hand got from all pots together. */
const winnings = (log: PokerView['log']) => {
  // A Map keeps the order in which its keys were first added, even when a value is replaced. If
  // slot 2 wins 300, slot 5 wins 50 and slot 2 wins 120 more, the result is 420 for slot 2, then
  // 50 for slot 5.
  const winners = new Map<PokerLog['slot'], PokerLog>()
  for (const line of log) {
    if (line.kind !== 'wins') continue
    const { amount = 0 } = winners.get(line.slot) ?? {}
    // The line is copied so that the log itself doesn't change. Everything but the amount comes
    // from the winner's latest line.
    winners.set(line.slot, { ...line, amount: amount + line.amount })
  }
  return [...winners.values()]
}

/** The pots of the hand, or its winners once it is over. */
const Pots = ({ poker: { pots, log } }: { readonly poker: PokerView }) => {
  const l = useL()
  const [main, ...others] = pots
  // Pots take precedence: the log is read only once the list of pots is empty.
  if (main)
    return (
      <div className={style.pots} data-key="poker-pot-pill">
        <span className={style.mainPot}>
          {l.pokerPot} <Chips amount={main.amount} size={18} />
        </span>
        {others.map((pot) => (
          <span key={pot.eligible.join()}>
            {l.pokerSidePot} <Chips amount={pot.amount} size={14} />
          </span>
        ))}
      </div>
    )
  // Without pots and without winners, nothing is drawn.
  const wins = winnings(log)
  return (
    wins.length > 0 && (
      <div role="status" className={style.pots} data-key="poker-winners">
        {wins.map((line) => (
          <span key={line.slot} className={style.mainPot}>
            {logText(l, line)}
          </span>
        ))}
      </div>
    )
  )
}

interface DealerButtonProps {
  /**
   * React turns numbers into pixels. The row passes the string "100%" instead, which puts the
   * button at the right end of the element it is positioned in.
   */
  readonly place: { readonly left: number | string; readonly top: number }
}

const DealerButton = ({ place }: DealerButtonProps) => {
  const l = useL()
  return (
    <span role="img" aria-label={l.pokerDealer} className={style.dealer} style={place} data-key="dealer-button">
      D
    </span>
  )
}
