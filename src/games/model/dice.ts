/** Reads and rolls dice formulas such as 1d20+5 or 4d6kh3. */
import type { Random } from './random'

interface DiceTerm {
  readonly sign: 1 | -1
  readonly count: number // 0 for a constant
  readonly sides: number // 0 for a constant
  readonly keep?: number | undefined // how many dice count; all when absent
  readonly keepHigh: boolean
  readonly constant: number
}

interface DiceResult {
  readonly rolls: readonly number[]
  readonly dropped: readonly boolean[] // for each roll, whether it was dropped and doesn't count
  readonly modifier: number
  readonly total: number
}

/** Dice can have a suffix: with "kh3" or "k3" only the highest three count, and "dl1" drops the lowest one. */
const termPattern = /([+-]?)(?:(\d*)d(\d+)(?:(kh|kl|dh|dl|k)(\d+))?|(\d+))/y
const mostDice = 200
const mostDiceInTerm = 100
const mostSides = 1000

/** Undefined if the text isn't a formula. */
export const parseDiceFormula = (formula: string): readonly DiceTerm[] | undefined => {
  const text = formula.replaceAll(' ', '').toLowerCase()
  const terms: DiceTerm[] = []
  let dice = 0
  termPattern.lastIndex = 0
  while (termPattern.lastIndex < text.length || terms.length === 0) {
    const found = termPattern.exec(text)
    if (!found) return undefined
    const [, signText, countText, sidesText, suffix, keepText, constantText] = found
    if (terms.length > 0 && !signText) return undefined
    const sign = signText === '-' ? -1 : 1
    if (constantText !== undefined) {
      const constant = Number(constantText)
      if (!Number.isSafeInteger(constant)) return undefined
      terms.push({ sign, count: 0, sides: 0, keepHigh: true, constant })
      continue
    }
    const count = countText ? Number(countText) : 1
    const sides = Number(sidesText)
    dice += count
    if (count < 1 || count > mostDiceInTerm || dice > mostDice) return undefined
    if (sides < 2 || sides > mostSides) return undefined
    const drops = suffix?.startsWith('d')
    const keep = suffix === undefined ? undefined : drops ? count - Number(keepText) : Number(keepText)
    if (keep !== undefined && (keep < 0 || keep > count)) return undefined
    const keepsLowest = suffix === 'kl' || suffix === 'dh' // dropping the highest keeps the lowest
    terms.push({ sign, count, sides, keep, keepHigh: !keepsLowest, constant: 0 })
  }
  return terms
}

export const rollDice = (terms: readonly DiceTerm[], random: Random): DiceResult => {
  const rolls: number[] = []
  const dropped: boolean[] = []
  let modifier = 0
  let diceTotal = 0
  for (const { sign, count, sides, keep = count, keepHigh, constant } of terms) {
    modifier += sign * constant
    const dice = Array.from({ length: count }, () => random.below(sides) + 1)
    const sorted = dice.map((value, at) => ({ value, at }))
    sorted.sort((one, other) => (keepHigh ? other.value - one.value : one.value - other.value))
    const kept = new Set(sorted.slice(0, keep).map(({ at }) => at))
    dice.forEach((value, at) => {
      rolls.push(value)
      dropped.push(!kept.has(at))
      if (kept.has(at)) diceTotal += sign * value
    })
  }
  return { rolls, dropped, modifier, total: modifier + diceTotal }
}
