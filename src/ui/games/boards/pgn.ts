/** Writes a game of chess as PGN, so that other programs can read it. */
import type { ChessView } from '../../../games/model/board_views'

interface Names {
  readonly white: string
  readonly black: string
}

/**
 * Line breaks become a space, so that a tag stays on one line; quotes and backslashes get a
 * backslash before them.
 */
const inQuotes = (text: string) => `"${text.replace(/[\r\n]+/g, ' ').replace(/["\\]/g, '\\$&')}"`

const twoDigits = (number: number) => String(number).padStart(2, '0')

export const pgnText = ({ san, result = '*' }: ChessView, { white, black }: Names, date = new Date()) => {
  const day = `${date.getFullYear()}.${twoDigits(date.getMonth() + 1)}.${twoDigits(date.getDate())}`
  const tags = Object.entries({ Event: 'Velwyn', Date: day, White: white, Black: black, Result: result })
  // White's moves have even positions and carry the number: position 2 gives "2. Nf3 ", position 1
  // just "e5 ".
  const moves = san.map((move, at) => (at % 2 === 0 ? `${at / 2 + 1}. ${move} ` : `${move} `))
  return `${tags.map(([name, value]) => `[${name} ${inQuotes(value)}]\n`).join('')}\n${moves.join('')}${result}\n`
}
