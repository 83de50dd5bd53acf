/** How messages stand together: under their day, and in groups of one author. */
import type { LineView } from '../../core_bridge/core'
import { isSameDay } from '../message/times'

/** Within this time an author's next message needs no name of its own. */
const groupTime = 420_000

export const isNewDay = (previous: LineView | undefined, line: LineView) =>
  previous === undefined || !isSameDay(new Date(previous.sentAt), new Date(line.sentAt))

export const continuesGroup = (previous: LineView | undefined, line: LineView) =>
  previous !== undefined &&
  previous.authorId === line.authorId &&
  line.reply === undefined &&
  Math.abs(line.sentAt - previous.sentAt) <= groupTime &&
  !isNewDay(previous, line)
