/** How long somebody has to wait, as refusals say it. That is true in their moment: who reads one later has waited since. */
import { dayMs, hourMs, minuteMs } from './times'

const units = [
  ['day', dayMs],
  ['hour', hourMs],
  ['minute', minuteMs],
  ['second', 1000],
] as const

/** A time in the form that the catalogue translates. */
export const durationText = (ms: number) => {
  const [unit, length] = units.find(([, length]) => ms >= length) ?? units[3]
  const count = Math.max(1, Math.ceil(ms / length))
  return `${count} ${unit}${count === 1 ? '' : 's'}`
}

const wait = /(?<=\bin )(\d+) (day|hour|minute|second)s?$/

/** In milliseconds; 0 where waiting doesn't help. */
export const waitIn = (refusal: string) => {
  const [, count, named] = wait.exec(refusal) ?? []
  return Number(count ?? 0) * (units.find(([unit]) => unit === named)?.[1] ?? 0)
}

/** What a refusal of something to send says after some time. */
export const afterWaiting = (refusal: string, passedMs: number) => {
  const whole = waitIn(refusal)
  if (whole === 0) return refusal
  return passedMs < whole ? refusal.replace(wait, durationText(whole - passedMs)) : 'You can send it again now.'
}
