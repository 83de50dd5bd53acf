/**
 * Where everything lies on the felt, from the room there is. Seats are counted clockwise from the one at the bottom, which is
 * the person's own.
 */
import type { Size } from '../../../toolkit/use_size'

/** The middle of something. */
interface Place {
  readonly x: number
  readonly y: number
}

interface SeatPlace extends Place {
  /** At an edge of the room longer texts reach inwards. */
  readonly edge?: 'left' | 'right'
  /** Where the dealer's button lies, before the seat. */
  readonly button: Place
}

export interface FeltPlan {
  readonly oval: Place & Size
  /** Its width. */
  readonly boardCard: number
  readonly seatWidth: number
  /** Seats have small cards and letters. */
  readonly small: boolean
  readonly seats: readonly SeatPlace[]
}

/** How far a seat reaches from the middle of its name plate: its cards lie above, what the person did stands below. */
interface SeatExtent {
  readonly width: number
  readonly above: number
  readonly below: number
}

const margin = 4
const largeSeat: SeatExtent = { width: 200, above: 92, below: 54 }
const smallSeat: SeatExtent = { width: 168, above: 62, below: 42 }
const narrowSeat: SeatExtent = { width: 116, above: 57, below: 40 }

/** A name plate with what the person did. */
const rowHeight = 56

const between = (least: number, value: number, most: number) => Math.max(least, Math.min(most, value))

/** Around the oval. */
const wideFelt = ({ width, height }: Size, seatCount: number): FeltPlan => {
  const x = width / 2
  const y = height * 0.47
  const ovalWidth = Math.min(width * 0.84, height * 1.75)
  const ovalHeight = Math.min(height * 0.72, ovalWidth * 0.72)
  const small = seatCount > 6 || height < 480 || width < 720
  const seat = small ? smallSeat : largeSeat
  const edge = margin + seat.width / 2
  const seats = Array.from({ length: seatCount }, (_, at) => {
    const angle = (at / seatCount + 0.25) * 2 * Math.PI
    const right = (Math.cos(angle) * ovalWidth) / 2
    const down = (Math.sin(angle) * ovalHeight) / 2
    return {
      x: between(edge, x + right * 0.98, width - edge),
      y: between(margin + seat.above, y + down * 1.02, height - margin - seat.below),
      button: { x: x + right * 0.62, y: y + down * 0.6 },
    }
  })
  return {
    oval: { x, y, width: ovalWidth, height: ovalHeight },
    boardCard: Math.min(64, ovalWidth / 9),
    seatWidth: seat.width,
    small,
    seats,
  }
}

/** Of a narrow felt. */
const boardCard = 44
const boardHeight = boardCard * 1.4
const ownHeight = 74

/** Where this is false, only those seats have a place that somebody sits in. */
export const hasRoomForAll = ({ height }: Size, seatCount: number, isNarrow: boolean) => {
  const rows = Math.floor((seatCount - 1) / 2)
  return !isNarrow || height >= rows * rowHeight + boardHeight + ownHeight
}

/** Down both edges, above and below the board; a last one has the middle of the top. */
const narrowFelt = ({ width, height }: Size, seatCount: number): FeltPlan => {
  const oval = { x: width / 2, y: height * 0.44, width: width * 0.72, height: height * 0.66 }
  const { above, below, width: seatWidth } = narrowSeat

  const rowsIn = (from: number, to: number, rows: number) =>
    Array.from({ length: rows }, (_, row) => from + ((row + 0.5) * (to - from)) / rows + (above - below) / 2)
  const others = seatCount - 1
  const aside = Math.floor(others / 2)
  const low = Math.floor(aside / 2)
  const rows = [
    ...rowsIn(0, oval.y - boardHeight / 2, aside - low),
    ...rowsIn(oval.y + boardHeight / 2, height - ownHeight, low),
  ]

  const edge = margin + seatWidth / 2
  const buttonEdge = margin + seatWidth + 20
  const onLeft = (y: number) => ({ x: edge, y, edge: 'left' as const, button: { x: buttonEdge, y } })
  const onRight = (y: number) => ({
    x: width - edge,
    y,
    edge: 'right' as const,
    button: { x: width - buttonEdge, y },
  })
  const top = { x: oval.x, y: margin + above, button: { x: oval.x - seatWidth / 2 - 16, y: margin + above } }
  const own = { x: oval.x, y: height - margin - below, button: { x: oval.x, y: oval.y + oval.height * 0.4 } }
  const seats = [own, ...rows.toReversed().map(onLeft), ...(others % 2 === 1 ? [top] : []), ...rows.map(onRight)]
  return { oval, boardCard, seatWidth, small: true, seats }
}

export const planFelt = (room: Size, seatCount: number, isNarrow: boolean) =>
  isNarrow ? narrowFelt(room, seatCount) : wideFelt(room, seatCount)
