/** How messages stand together: under their day, and in groups of one author. */
import type { LineView } from '../../core_bridge/core'

/** Within this time an author's next message needs no name of its own. */
const groupTime = 420_000

const dayOfMonth = ({ sentAt }: LineView) => new Date(sentAt).getDate()

/** Two days of the same number are weeks apart. */
const twoDays = 2 * 86_400_000

export const isNewDay = (previous: LineView | undefined, line: LineView) =>
  previous === undefined ||
  Math.abs(line.sentAt - previous.sentAt) > twoDays ||
  dayOfMonth(previous) !== dayOfMonth(line)

export const continuesGroup = (previous: LineView | undefined, line: LineView) =>
  previous !== undefined &&
  previous.authorId === line.authorId &&
  line.reply === undefined &&
  Math.abs(line.sentAt - previous.sentAt) <= groupTime &&
  !isNewDay(previous, line)
