/** The four suits as shapes, because each font draws them differently. */
import { isRedSuit } from './card_name'

const shapes: Readonly<Record<string, string>> = {
  C:
    'M29 28a21 21 0 1 1 42 0 21 21 0 1 1-42 0ZM6 58a21 21 0 1 1 42 0 21 21 0 1 1-42 0Z' +
    'M52 58a21 21 0 1 1 42 0 21 21 0 1 1-42 0ZM50 45 62 97H38Z',
  D: 'M50 0 90 50 50 100 10 50Z',
  H: 'M50 92C50 92 4 62 4 34 4 15 18 5 31 5 42 5 48 12 50 20 52 12 58 5 69 5 82 5 96 15 96 34 96 62 50 92 50 92Z',
  S:
    'M50 4C50 4 5 38 5 60 5 76 18 84 30 84 38 84 44 80 47 74L40 97H60L53 74C56 80 62 84 70 84 ' +
    '82 84 95 76 95 60 95 38 50 4 50 4Z',
}

export const inkOf = (suit: string) => (isRedSuit(suit) ? 'var(--red-ink)' : 'var(--dark-ink)')

interface SuitShapeProps {
  readonly suit: string
  /** The position in the surrounding drawing. */
  readonly x: number
  readonly y: number
  readonly size: number
}

export const SuitShape = ({ suit, x, y, size }: SuitShapeProps) => (
  <path d={shapes[suit]} transform={`translate(${x} ${y}) scale(${size / 100})`} />
)

interface SuitIconProps {
  readonly suit: string
  /** Width and height. */
  readonly size: number | string
  /** Without it, the usual colour of the suit. */
  readonly color?: string
}

export const SuitIcon = ({ suit, size, color = inkOf(suit) }: SuitIconProps) => (
  <svg viewBox="0 0 100 100" width={size} height={size} fill={color} aria-hidden="true">
    <SuitShape suit={suit} x={0} y={0} size={100} />
  </svg>
)
