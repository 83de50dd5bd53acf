/** Finds what is wrong with a bot's rules, and which permissions they need. */
import { type Block, type BlockKind, blockNotation, isTrigger } from './blocks'
import { deepest, type Flow, type FlowLine, lineNumberInText, nameLine, type Problem } from './flow'
import { problems } from './problems'

const mostBlocks = 200
const mostKeys = 50

const canHaveNested = (block: Block) => isTrigger(block) || block.kind === 'if' || block.kind === 'else'

/**
 * Under these triggers there is no message that `react` or `delete_message` could act on.
 */
const triggersWithoutMessage: ReadonlySet<BlockKind> = new Set([
  'when_join',
  'when_leave',
  'when_time',
  'when_every',
  'when_event_starts',
])

const nestingProblem = (lines: readonly FlowLine[], index: number, { depth, block }: FlowLine) => {
  if (isTrigger(block)) return depth === 0 ? undefined : problems.notAtTheEdge
  const above = lines[index - 1]
  // A line may be one level deeper than the line above only if that one can contain others. After
  // an "if" at depth 1 up to 2 is allowed, after a "send" at depth 1 only 1.
  const mostHere = above ? above.depth + (canHaveNested(above.block) ? 1 : 0) : 0
  if (depth === 0 || depth > Math.min(mostHere, deepest)) return problems.notUnderAnything
  if (block.kind !== 'else') return undefined
  // Skips the deeper lines inside the "if". For depths 1, 2, 1 with "if", "send", "otherwise",
  // this finds the "if".
  const beside = lines.slice(0, index).findLast((line) => line.depth <= depth)
  return beside?.depth === depth && beside.block.kind === 'if' ? undefined : problems.otherwiseAlone
}

/** At most one problem per line. `numberOf` gives the line number of a block. */
export const problemsOf = (
  { name, lines }: Flow,
  numberOf: (index: number) => number = lineNumberInText,
): readonly Problem[] => {
  const keys = new Set<string>()
  // Stays set until the next trigger, so each block is judged by the trigger above it.
  let trigger: BlockKind | undefined
  const found = lines.map((line, index) => {
    const { block } = line
    if (isTrigger(block)) trigger = block.kind
    // Keys add up over all rules, so the line with the 51st different key and those after it are
    // reported.
    if ('key' in block) keys.add(block.key)
    const needsMessage = block.kind === 'react' || block.kind === 'delete_message'
    return {
      line: numberOf(index),
      message:
        nestingProblem(lines, index, line) ??
        blockNotation.problem?.(block) ??
        (needsMessage && trigger && triggersWithoutMessage.has(trigger) ? problems.noMessage : undefined) ??
        (index >= mostBlocks ? problems.notSoMany(1, mostBlocks) : undefined) ??
        (keys.size > mostKeys ? problems.notSoMany(1, mostKeys) : undefined),
    }
  })
  return [{ line: 1, message: nameLine.problem?.({ name }) }, ...found].flatMap(({ line, message }) =>
    message === undefined ? [] : [{ line, message }],
  )
}

const neededPermission: Partial<Record<BlockKind, string>> = {
  send: 'send',
  reply: 'send',
  poll: 'send',
  react: 'react',
  add_role: 'manage_roles',
  remove_role: 'manage_roles',
  delete_message: 'manage_messages',
  timeout: 'kick',
}

/**
 * Kinds without an entry add nothing, and "send" with "reply" gives `send` once.
 */
export const neededPermissions = ({ lines }: Flow) => [
  ...new Set(lines.flatMap((line) => neededPermission[line.block.kind] ?? [])),
]
