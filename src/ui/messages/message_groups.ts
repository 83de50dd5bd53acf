/** Decides where a new day begins between messages, and which messages form a group of one author. */
import type { LineView } from '../../core_bridge/core'

/** An author's next message within this time is shown without their name. */
const groupMs = 7 * 60_000

/** Never negative: a message that waits to be sent can be older than the sent one above it. */
const msBetween = (a: LineView, b: LineView) => Math.abs(a.sentAt - b.sentAt)

const dayOfMonth = ({ sentAt }: LineView) => new Date(sentAt).getDate()

/** Messages that are further apart are never of the same day, even if the day of the month is the same. */
const twoDays = 2 * 86_400_000

export const isNewDay = (previous: LineView | undefined, line: LineView) =>
  previous === undefined || msBetween(previous, line) > twoDays || dayOfMonth(previous) !== dayOfMonth(line)

export const continuesGroup = (previous: LineView | undefined, line: LineView) =>
  previous !== undefined &&
  previous.authorId === line.authorId &&
  // only the first message of a group shows that it was written elsewhere
  previous.fromFollowedChannel === line.fromFollowedChannel &&
  line.reply === undefined &&
  msBetween(previous, line) <= groupMs &&
  !isNewDay(previous, line)
