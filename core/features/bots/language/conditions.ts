/** Whether the conditions of an "if" hold. */
import { dayMs } from '../../../model/times'
import type { BlockOf, Condition } from './blocks'
import { withoutSign } from './notations'
import { asNumber, fill, filledValue } from './placeholders'
import { isIn } from './triggers'
import type { BotEvent, BotValue, BotWorld } from './world'

const compare = (own: BotValue, op: string, other: BotValue) => {
  const [a, b] = [asNumber(own), asNumber(other)]
  // Compared as numbers only if both sides are numbers, otherwise as text.
  const isSame = a === undefined || b === undefined ? String(own) === String(other) : a === b
  if (op === '==' || op === '!=') return isSame === (op === '==')
  // Text has no order here, so "is less than" and the like are false for it.
  if (a === undefined || b === undefined) return false
  return op === '<' ? a < b : op === '<=' ? a <= b : op === '>' ? a > b : a >= b
}

/** "*" stands for any text. Each part is searched for once, after the end of the part before it. */
export const matches = (text: string, pattern: string) => {
  // "a*b*c" gives the first part "a", the last "c" and "b" between them. Without "*" there is no
  // last part, and the whole text has to be equal.
  const [first = '', ...others] = pattern.toLowerCase().split('*')
  const last = others.pop()
  const whole = text.toLowerCase()
  if (last === undefined) return whole === first
  if (!whole.startsWith(first)) return false
  let at = first.length
  for (const part of others) {
    const found = whole.indexOf(part, at)
    if (found < 0) return false
    at = found + part.length
  }
  // The end mustn't overlap what was already matched: "aba" doesn't match "ab*ba", because 3 - 2
  // is less than 2.
  return whole.length - last.length >= at && whole.endsWith(last)
}

const holds = ({ not, test }: Condition, event: BotEvent, world: BotWorld): boolean => {
  const { memberId, text } = event
  const isSo = () => {
    switch (test.test) {
      case 'text_contains': {
        const wanted = fill(test.text, event, world).toLowerCase()
        // a placeholder may be filled with nothing, and every text contains an empty one
        return wanted !== '' && text.toLowerCase().includes(wanted)
      }
      case 'text_matches':
        return matches(text, fill(test.pattern, event, world))
      case 'text_has_link':
        return /https?:\/\/\S|\bwww\.\S/i.test(text)
      case 'has_role':
        // An event without a member has an empty id, for which this is false, and so true with
        // "not".
        return memberId !== '' && world.hasRole(memberId, Number(withoutSign(test.role)))
      case 'joined_within':
        return memberId !== '' && world.now() - world.joinedAt(memberId) < test.days * dayMs
      case 'channel_is':
        return isIn(test.channel, event)
      case 'compare':
        return compare(world.value(test.scope, memberId, test.key), test.op, filledValue(test.value, event, world))
      case 'chance':
        // With a random number from 0 to just below 1, 0 percent never holds and 100 always does.
        return world.random() * 100 < test.percent
    }
  }
  // Turns the result around if `not` is set.
  return isSo() !== not
}

export const conditionsHold = ({ any, conds }: BlockOf<'if'>, event: BotEvent, world: BotWorld) => {
  const isTrue = (condition: Condition) => holds(condition, event, world)
  // Stops as soon as the result is certain, so a later "chance" may not draw a number.
  return any ? conds.some(isTrue) : conds.every(isTrue)
}
