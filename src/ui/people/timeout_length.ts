/** The names of the lengths that a timeout can have. */
import type { L } from '../../l10n/gen/l'

const lengths = [
  [60, 'timeoutSixtySeconds'],
  [300, 'timeoutFiveMinutes'],
  [600, 'timeoutTenMinutes'],
  [3600, 'timeoutOneHour'],
  [86_400, 'timeoutOneDay'],
  [604_800, 'timeoutOneWeek'],
] as const

/** Bots can give timeouts of any length: these get the name of the nearest one. */
export const timeoutLengthLabel = (l: L, seconds: number) => {
  const distance = ([length]: (typeof lengths)[number]) => Math.abs(length - seconds)
  const [, label] = lengths.reduce((best, one) => (distance(one) < distance(best) ? one : best))
  return l[label]
}
