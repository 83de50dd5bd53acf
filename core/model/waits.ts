/**
 * Writes and reads the waiting times in refusals, such as "… in 5 minutes", and adapts them to the time that has passed since.
 */
import { dayMs, hourMs, minuteMs } from './times'

const units = [
  ['day', dayMs],
  ['hour', hourMs],
  ['minute', minuteMs],
  ['second', 1000],
] as const

/** A duration in the form that the error catalogue translates, such as "5 minutes". */
export const durationText = (ms: number) => {
  const [unit, length] = units.find(([, length]) => ms >= length) ?? units[3]
  const count = Math.max(1, Math.ceil(ms / length))
  return `${count} ${unit}${count === 1 ? '' : 's'}`
}

const wait = /(?<=\bin )(\d+) (day|hour|minute|second)s?$/

/** How long a refusal asks to wait, in milliseconds; 0 if it names no time. */
export const waitMsIn = (refusal: string) => {
  const [, count, named] = wait.exec(refusal) ?? []
  return Number(count ?? 0) * (units.find(([unit]) => unit === named)?.[1] ?? 0)
}

/** What the refusal of something to send says after `passedMs`: how much longer to wait, or that it can be sent now. */
export const updatedRefusal = (refusal: string, passedMs: number) => {
  const whole = waitMsIn(refusal)
  if (whole === 0) return refusal
  return passedMs < whole ? refusal.replace(wait, durationText(whole - passedMs)) : 'You can send it again now.'
}
