/** When the daily and repeated triggers of a bot are due. They go by UTC, and need no memory but of when they were looked at. */
import { dayMs, hourMs, minuteMs } from '../../model/times'
import type { Block } from './language/blocks'
import type { Flow } from './language/flow'
import type { BotEvent } from './language/world'

/** The latest time, up to now, at which a trigger was due. */
const lastDue = (said: Block, now: number) => {
  if (said.kind === 'when_every') return now - (now % (said.minutes * minuteMs))
  if (said.kind !== 'when_time') return 0
  const today = now - (now % dayMs) + said.hour * hourMs + said.minute * minuteMs
  return today <= now ? today : today - dayMs
}

const nowhere = { memberId: '', channelId: '', messageId: '' }

/** What was due since a time; what is more than an hour late is left out, and the rest made up for once. */
export const dueTimers = ({ lines }: Flow, since: number, now: number): readonly BotEvent[] => {
  const due = lines.flatMap(({ block: said }, index): BotEvent[] => {
    const at = lastDue(said, now)
    if (at <= since || now - at >= hourMs) return []
    if (said.kind === 'when_every') return [{ ...nowhere, kind: 'every', text: '', index }]
    return [{ ...nowhere, kind: 'time', text: new Date(at).toISOString().slice(11, 16) }]
  })
  // one time of day sets off every trigger that names it
  return due.filter((event, i) => event.kind === 'every' || due.findIndex(({ text }) => text === event.text) === i)
}
