/** Answers the bot editor: turns rules into blocks and back, and lists their problems. */
import type { FlowCheck, FlowText } from '../../../../src/core_bridge/core'
import { CoreError } from '../../../../src/core_bridge/native_core'
import { blockNotation } from './blocks'
import { neededPermissions, problemsOf } from './check'
import { flowOf, printFlow, readRules } from './flow'
import { problems } from './problems'

/** In characters. Longer rules aren't parsed, only reported as too long. */
export const longestRules = 32 * 1024

const tooLong = { line: 1, message: problems.tooLong(longestRules) }

export const checkRules = (rules: string): FlowCheck => {
  if (rules.length > longestRules) return { blocks: undefined, problems: [tooLong], neededPermissions: [] }
  const { flow, unreadable, lines } = readRules(rules)
  if (!flow) return { blocks: undefined, problems: unreadable, neededPermissions: [] }
  return {
    blocks: JSON.stringify(flow),
    problems: problemsOf(flow, (index) => lines[index] ?? 0),
    neededPermissions: neededPermissions(flow),
  }
}

const parsed = (json: string): unknown => {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}

export const rulesFromBlocks = (json: string): FlowText => {
  const flow = flowOf(parsed(json))
  if (!flow) throw new CoreError("the blocks can't be read")
  const rules = printFlow(flow)
  return {
    text: rules,
    problems: [...(rules.length > longestRules ? [tooLong] : []), ...problemsOf(flow)],
    neededPermissions: neededPermissions(flow),
  }
}

/** A block as one line of rules. An unknown block stays JSON. */
export const summaryOf = (json: string) => {
  const block = parsed(json)
  return blockNotation.is(block) ? blockNotation.print(block) : json
}
