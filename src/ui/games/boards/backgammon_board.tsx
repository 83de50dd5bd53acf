/**
 * A backgammon board, the same for everybody: White's home is at the bottom right, Black's above it. A place is the number of a
 * point, or stands for the bar or the checkers that have left the board.
 */
import {
  type BackgammonView,
  backgammonBar as barPlace,
  backgammonOff as offPlace,
} from '../../../games/model/board_views'
import { useL } from '../../../l10n/use_l'
import { DieFace } from '../pieces/die_face'
import { sendIntent, type TableProps } from '../table_actions'
import style from './backgammon_board.module.css'
import { GameResult } from './game_result'
import { usePicked } from './picked'

interface BackgammonBoardProps extends TableProps {
  readonly backgammon: BackgammonView
}

/** The points of each quarter from left to right: the two upper quarters, then the two lower ones. */
const quarters = [
  [12, 13, 14, 15, 16, 17],
  [18, 19, 20, 21, 22, 23],
  [11, 10, 9, 8, 7, 6],
  [5, 4, 3, 2, 1, 0],
]

/** A point with more checkers shows their number on the last one that is drawn. */
const mostDrawn = 5

interface PlaceProps {
  readonly isPicked: boolean
  readonly isTarget: boolean
  readonly onTap: () => void
}

const markOf = ({ isPicked, isTarget }: Omit<PlaceProps, 'onTap'>) =>
  isTarget ? style.target : isPicked ? style.picked : ''

export const BackgammonBoard = ({ view, actions, backgammon }: BackgammonBoardProps) => {
  const l = useL()
  const [picked, pick] = usePicked<number | undefined>(view.playedAt, undefined)
  const { points, legal, dice, cube, barWhite, barBlack, offWhite, offBlack } = backgammon
  const isLegal = (from: number | undefined, to: number) => legal.some((move) => move[0] === from && move[1] === to)
  const canStart = (place: number) => legal.some(([from]) => from === place)

  const tap = (place: number) => {
    if (picked === undefined || !isLegal(picked, place))
      return pick(canStart(place) && place !== picked ? place : undefined)
    sendIntent(actions, view, { t: 'bgmove', from: picked, to: place })
    pick(undefined)
  }
  const placeProps = (place: number): PlaceProps => ({
    isPicked: picked === place,
    isTarget: isLegal(picked, place),
    onTap: () => tap(place),
  })
  const bar = (side: 'white' | 'black', count: number) => (
    <Bar side={side} count={count} canStart={canStart(barPlace)} {...placeProps(barPlace)} />
  )
  const quarter = (index: number) => (
    <div className={style.quarter}>
      {quarters[index]?.map((point) => (
        <Point key={point} point={point} count={points[point] ?? 0} {...placeProps(point)} />
      ))}
    </div>
  )
  const off = placeProps(offPlace)
  return (
    <div className={style.frame}>
      <div className={style.field}>
        {quarter(0)}
        <div className={style.bar}>
          {bar('black', barBlack)}
          <span role="img" aria-label={l.backgammonCube(cube)} className={style.cube}>
            {/* a cube has no 1: until somebody doubles, its 64 is on top */}
            {cube === 1 ? 64 : cube}
          </span>
          {bar('white', barWhite)}
        </div>
        {quarter(1)}
        {quarter(2)}
        {quarter(3)}
        {dice.length > 0 && (
          <div role="img" aria-label={l.dndDiceRoll(dice.join(', '))} className={style.dice}>
            {dice.map((value, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: dice are alike
              <DieFace key={at} sides={6} value={value} size={36} />
            ))}
          </div>
        )}
      </div>
      <button
        type="button"
        data-key="bg-off"
        className={`${style.off} ${markOf(off)}`}
        aria-label={l.gameLabelValue({ fieldLabel: l.backgammonOff, fieldValue: `${offWhite} / ${offBlack}` })}
        disabled={!off.isTarget}
        onClick={off.onTap}
      >
        <span>{offBlack}</span>
        <small>{l.backgammonOff}</small>
        <span>{offWhite}</span>
      </button>
      <GameResult result={backgammon.result} />
    </div>
  )
}

interface PointProps extends PlaceProps {
  readonly point: number
  /** Above 0 for White's checkers, below 0 for Black's. */
  readonly count: number
}

const Point = ({ point, count, onTap, ...marks }: PointProps) => {
  const l = useL()
  const isUpper = point > 11
  const colour = count > 0 ? 'w' : 'b'
  const number = Math.abs(count)
  const name =
    count === 0 ? l.backgammonPointEmpty(point + 1) : l.backgammonPoint({ point: point + 1, count: number, colour })
  const classes = [style.point, isUpper && style.top, point % 2 === 0 && style.pale, markOf(marks)]
  return (
    <button
      type="button"
      data-key={`pt-${point}`}
      className={classes.filter(Boolean).join(' ')}
      aria-label={marks.isTarget ? `${name}, ${l.gameMoveTarget}` : name}
      aria-pressed={marks.isPicked}
      onClick={onTap}
    >
      <svg viewBox="0 0 100 100" preserveAspectRatio="none" className={style.triangle} aria-hidden="true">
        <path d={isUpper ? 'M0 0H100L50 95Z' : 'M0 100H100L50 5Z'} />
      </svg>
      {Array.from({ length: Math.min(number, mostDrawn) }, (_, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: checkers are alike
        <span key={at} className={count > 0 ? style.white : style.black}>
          {number > mostDrawn && at === mostDrawn - 1 && number}
        </span>
      ))}
    </button>
  )
}

interface BarProps extends PlaceProps {
  readonly side: 'white' | 'black'
  readonly count: number
  readonly canStart: boolean
}

/** The checkers of one side that were hit. A player who has any must bring them in from here first. */
const Bar = ({ side, count, canStart, isPicked, onTap }: BarProps) => {
  const l = useL()
  return (
    <button
      type="button"
      data-key={`bar-${side}`}
      className={`${style.hit} ${isPicked && count > 0 ? style.picked : ''}`}
      aria-label={l.gameLabelValue({ fieldLabel: l.backgammonBar, fieldValue: String(count) })}
      aria-pressed={isPicked}
      disabled={!canStart || count === 0}
      onClick={onTap}
    >
      {count > 0 && <span className={style[side]}>{count}</span>}
    </button>
  )
}
