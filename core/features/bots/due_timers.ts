/**
 * Finds the daily and repeated triggers of a bot that are due. Times are in UTC. Only the time of the last check has to be
 * stored.
 */
import { dayMs, hourMs, minuteMs } from '../../model/times'
import type { Block } from './language/blocks'
import type { Flow } from './language/flow'
import type { BotEvent } from './language/world'

/** The latest time, up to now, at which a trigger was due; 0 for other blocks. */
const lastDue = (block: Block, now: number) => {
  if (block.kind === 'when_every') return now - (now % (block.minutes * minuteMs))
  if (block.kind !== 'when_time') return 0
  const today = now - (now % dayMs) + block.hour * hourMs + block.minute * minuteMs
  return today <= now ? today : today - dayMs
}

const nowhere = { memberId: '', channelId: '', messageId: '' }

/**
 * The triggers that were due after `since`, once each. Those that are more than an hour late are left out. `latest` is the
 * latest time that the clock has shown. If it was put back since, by less than a day, daily triggers wait until it shows that
 * time again, so that none is due twice.
 */
export const dueTimers = ({ lines }: Flow, since: number, now: number, latest = since): readonly BotEvent[] => {
  const isPutBack = latest > now && latest - now < dayMs
  const due = lines.flatMap(({ block }, index): BotEvent[] => {
    const at = lastDue(block, now)
    if (at <= since || now - at >= hourMs || (isPutBack && block.kind === 'when_time')) return []
    if (block.kind === 'when_every') return [{ ...nowhere, kind: 'every', text: '', index }]
    return [{ ...nowhere, kind: 'time', text: new Date(at).toISOString().slice(11, 16) }]
  })
  // a single event sets off all triggers with the same time of day
  return due.filter((event, i) => event.kind === 'every' || due.findIndex(({ text }) => text === event.text) === i)
}
