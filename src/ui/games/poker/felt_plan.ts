/**
 * Computes the positions of everything on the felt of a poker table from the available room. Seats are counted clockwise from
 * the one at the bottom. That is the person's own, whose cards are shown below the felt.
 */
import type { Point } from '../../../toolkit/point'
import type { Size } from '../../../toolkit/use_size'

/** `x` and `y` are its middle, as everywhere in this file. */
type Box = Point & Size

interface SeatPlace extends Point {
  /** The seat is at an edge of the room, so long texts must extend inwards. */
  readonly edge?: 'left' | 'right'
  /** Where the dealer's button is drawn if this player has it. */
  readonly button: Point
}

export interface FeltPlan {
  readonly oval: Box
  readonly board: Point
  /** The width of a card on the board. */
  readonly boardCard: number
  readonly seatWidth: number
  /** Seats have small cards and letters. */
  readonly small: boolean
  readonly seats: readonly SeatPlace[]
}

/**
 * How much room a seat needs around the middle of its name plate: above it are the player's cards, below it what they did last.
 */
interface SeatExtent {
  readonly width: number
  readonly above: number
  readonly below: number
}

const margin = 4
const largeSeat: SeatExtent = { width: 200, above: 92, below: 54 }
const smallSeat: SeatExtent = { width: 168, above: 62, below: 42 }
/** Its cards are on the name plate, not above it. */
const narrowSeat: SeatExtent = { width: 116, above: 20, below: 40 }

/** The gap between two cards of the board. */
const cardGap = 6
/** The height of a card divided by its width. */
export const heightOfCard = 1.4
/** The height of the pots below the board. */
const potsHeight = 46

const between = (least: number, value: number, most: number) => Math.max(least, Math.min(most, value))

/** Puts the seats around the oval. */
const wideFelt = ({ width, height }: Size, seatCount: number): FeltPlan => {
  const x = width / 2
  const y = height / 2
  const ovalWidth = Math.min(width * 0.84, height * 2)
  const ovalHeight = Math.min(height * 0.84, ovalWidth * 0.72)
  const small = seatCount > 6 || height < 520 || width < 720
  const seat = small ? smallSeat : largeSeat
  const inset = margin + seat.width / 2
  const seats = Array.from({ length: seatCount }, (_, at) => {
    const angle = (at / seatCount + 0.25) * 2 * Math.PI
    const right = (Math.cos(angle) * ovalWidth) / 2
    const down = (Math.sin(angle) * ovalHeight) / 2
    return {
      x: between(inset, x + right * 0.98, width - inset),
      y: between(margin + seat.above, y + down * 1.02, height - margin - seat.below),
      button: { x: x + right * 0.62, y: y + down * 0.6 },
    }
  })
  return {
    oval: { x, y, width: ovalWidth, height: ovalHeight },
    board: { x, y: y - potsHeight / 2 },
    boardCard: Math.min(64, ovalWidth / 9),
    seatWidth: seat.width,
    small,
    seats,
  }
}

/**
 * Puts the seats along both edges, above the board and below its pots. If their number is odd, one is at the middle of the top.
 */
const narrowFelt = ({ width, height }: Size, seatCount: number): FeltPlan => {
  const boardCard = 44
  const halfBoard = (boardCard * heightOfCard) / 2
  const board = { x: width / 2, y: height * 0.44 }
  const { above, below, width: seatWidth } = narrowSeat

  const rowsIn = (from: number, to: number, rows: number) =>
    Array.from({ length: rows }, (_, row) => from + ((row + 0.5) * (to - from)) / rows + (above - below) / 2)
  const others = seatCount - 1
  const perSide = Math.floor(others / 2)
  const belowBoard = Math.floor(perSide / 2)
  const rows = [
    ...rowsIn(0, board.y - halfBoard, perSide - belowBoard),
    ...rowsIn(board.y + halfBoard + potsHeight, height, belowBoard),
  ]

  const inset = margin + seatWidth / 2
  // the dealer's button is at an upper corner of the name plate
  const buttonAt = (x: number, y: number) => ({ x, y: y - above })
  const buttonInset = margin + seatWidth + 8
  const onLeft = (y: number) => ({ x: inset, y, edge: 'left' as const, button: buttonAt(buttonInset, y) })
  const onRight = (y: number) => ({
    x: width - inset,
    y,
    edge: 'right' as const,
    button: buttonAt(width - buttonInset, y),
  })
  const inMiddle = (y: number) => ({ x: board.x, y, button: buttonAt(board.x + seatWidth / 2, y) })
  const seats = [
    inMiddle(height - margin - below),
    ...rows.toReversed().map(onLeft),
    ...(others % 2 === 1 ? [inMiddle(margin + above)] : []),
    ...rows.map(onRight),
  ]
  const oval = { ...board, width: width * 0.72, height: height * 0.8 }
  return { oval, board, boardCard, seatWidth, small: true, seats }
}

const overlap = (one: Box, other: Box) =>
  Math.abs(one.x - other.x) < (one.width + other.width) / 2 &&
  Math.abs(one.y - other.y) < (one.height + other.height) / 2

interface Seating {
  readonly seatCount: number
  readonly isNarrow: boolean
  /** The first seat is the person's own, which isn't drawn on the felt. */
  readonly hasOwnSeat: boolean
}

/** Undefined if the felt is too small for all seats. */
export const planFelt = (room: Size, { seatCount, isNarrow, hasOwnSeat }: Seating): FeltPlan | undefined => {
  const plan = isNarrow ? narrowFelt(room, seatCount) : wideFelt(room, seatCount)
  const { board, boardCard, seatWidth, small, seats } = plan
  const plateHeight = small ? 40 : 62
  const statusHeight = 16
  const boxes: readonly Box[] = [
    {
      x: board.x,
      y: board.y + potsHeight / 2,
      width: 5 * boardCard + 4 * cardGap,
      height: boardCard * heightOfCard + potsHeight,
    },
    ...seats
      .slice(hasOwnSeat ? 1 : 0)
      .map(({ x, y }) => ({ x, y: y + statusHeight / 2, width: seatWidth, height: plateHeight + statusHeight })),
  ]
  const isCrowded = boxes.some((box, at) => boxes.slice(at + 1).some((other) => overlap(box, other)))
  return isCrowded ? undefined : plan
}
