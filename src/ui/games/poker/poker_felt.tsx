/** The table itself: the board with the pots, everybody around it, and the dealer's button. */
import type { PokerLog, PokerPlayer, PokerView } from '../../../games/model/poker_view'
import { isGone, mySeatIndex } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { type Size, useSize } from '../../../toolkit/use_size'
import { cardNames } from '../pieces/card_name'
import { formatChips } from '../pieces/chip_amount'
import { ChipDisc } from '../pieces/chips'
import { PlayingCard } from '../pieces/playing_card'
import { hasRoomForAll, planFelt } from './felt_plan'
import style from './poker_felt.module.css'
import { EmptySeat, OwnSeat, SeatBox } from './poker_seat'
import type { PokerTableView } from './poker_table_state'
import { logText } from './poker_texts'

interface PokerFeltProps {
  readonly view: PokerTableView
  readonly isNarrow: boolean
}

export const PokerFelt = ({ view, isNarrow }: PokerFeltProps) => {
  const [measured, size] = useSize()
  return (
    <div ref={measured} className={style.room} data-narrow={isNarrow} inert={view.hostAway}>
      {size && <Felt view={view} size={size} isNarrow={isNarrow} />}
    </div>
  )
}

/** Of somebody who has just sat down. */
const nothingYet: PokerPlayer = { stack: 0, bet: 0, status: 'waiting', last: undefined, hole: [] }

const at = ({ x, y }: { readonly x: number; readonly y: number }) => ({ left: x, top: y })

const Felt = ({ view, size, isNarrow }: PokerFeltProps & { readonly size: Size }) => {
  const { poker, seats } = view
  const mine = mySeatIndex(view)
  const hasRoom = hasRoomForAll(size, seats.length, isNarrow)
  const shown = seats.flatMap((player, seat) => (player || hasRoom ? seat : []))
  const { oval, boardCard, seatWidth, small, seats: places } = planFelt(size, shown.length, isNarrow)
  // clockwise from the person's own, which is at the bottom
  const inOrder = [...shown.filter((seat) => seat >= (mine ?? 0)), ...shown.filter((seat) => seat < (mine ?? 0))]
  const placeOf = (seat: number) => places[inOrder.indexOf(seat)]
  const button = placeOf(poker.button)?.button
  const me = mine === undefined ? undefined : seats[mine]
  return (
    <>
      <div className={style.oval} style={{ ...at(oval), width: oval.width, height: oval.height }} />
      <div className={style.middle} style={at(oval)}>
        <Board cards={poker.board} width={boardCard} />
        <div className={style.below}>
          <Pots poker={poker} />
        </div>
      </div>
      {button && <DealerButton {...button} />}
      {seats.map((player, seat) => {
        const place = placeOf(seat)
        const about = poker.players.get(seat)
        if (!place || seat === mine) return null
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a seat is its place
          <div key={seat} className={style.seat} data-edge={place.edge} style={{ ...at(place), width: seatWidth }}>
            {player && about ? (
              <SeatBox
                seat={seat}
                isGone={isGone(view, player)}
                player={player}
                poker={about}
                isToAct={poker.toAct === seat}
                small={small}
                isNarrow={isNarrow}
              />
            ) : (
              <EmptySeat />
            )}
          </div>
        )
      })}
      {me && (
        <div className={style.own}>
          <OwnSeat
            player={me}
            poker={poker.players.get(mine ?? 0) ?? nothingYet}
            isToAct={poker.toAct === mine}
            small={isNarrow}
            cardWidth={isNarrow ? 46 : boardCard + 8}
          />
        </div>
      )}
    </>
  )
}

const boardPlaces = [0, 1, 2, 3, 4]

const Board = ({ cards, width }: { readonly cards: readonly string[]; readonly width: number }) => {
  const l = useL()
  const spoken = cards.length > 0 && ({ role: 'img', 'aria-label': cardNames(l, cards) } as const)
  return (
    <div className={style.board} {...spoken}>
      {boardPlaces.map((place) => (
        <div key={place} data-key={`board-${place}`} className={style.boardPlace} style={{ width }}>
          {cards[place] && <PlayingCard code={cards[place]} up width={width} />}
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

/** What each winner of this hand got out of all its pots. */
const winnings = (log: PokerView['log']) => {
  const winners = new Map<string, PokerLog>()
  for (const line of log) {
    if (line.kind !== 'wins') continue
    const { amount = 0 } = winners.get(line.name) ?? {}
    winners.set(line.name, { ...line, amount: amount + line.amount })
  }
  return [...winners.values()]
}

/** What there is to win; after a hand, who won it. */
const Pots = ({ poker: { pots, log } }: { readonly poker: PokerView }) => {
  const l = useL()
  const [main, ...others] = pots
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
  const wins = winnings(log)
  return (
    wins.length > 0 && (
      <div role="status" className={style.pots} data-key="poker-winners">
        {wins.map((line) => (
          <span key={line.name} className={style.mainPot}>
            {logText(l, line)}
          </span>
        ))}
      </div>
    )
  )
}

const DealerButton = ({ x, y }: { readonly x: number; readonly y: number }) => {
  const l = useL()
  return (
    <span role="img" aria-label={l.pokerDealer} className={style.dealer} style={at({ x, y })} data-key="dealer-button">
      D
    </span>
  )
}
