/** Finds what is wrong with a bot's rules, and which permissions they need. */
import { type Block, type BlockKind, block, isTrigger } from './blocks'
import { deepest, type Flow, type FlowLine, lineOf, nameLine, type Problem } from './flow'
import { problems } from './problems'

const mostBlocks = 200
const mostKeys = 50

const canHaveNested = (said: Block) => isTrigger(said) || said.kind === 'if' || said.kind === 'else'

const withoutMessage: ReadonlySet<BlockKind> = new Set([
  'when_join',
  'when_leave',
  'when_time',
  'when_every',
  'when_event_starts',
])

const placeProblem = (lines: readonly FlowLine[], index: number, { depth, block: said }: FlowLine) => {
  if (isTrigger(said)) return depth === 0 ? undefined : problems.notAtTheEdge
  const above = lines[index - 1]
  if (!above || depth === 0 || depth > deepest || depth > above.depth + (canHaveNested(above.block) ? 1 : 0)) {
    return problems.notUnderAnything
  }
  if (said.kind !== 'else') return undefined
  const beside = lines.slice(0, index).findLast((line) => line.depth <= depth)
  return beside?.depth === depth && beside.block.kind === 'if' ? undefined : problems.otherwiseAlone
}

/** At most one problem per line. `numberOf` gives the line number of a block. */
export const problemsOf = ({ name, lines }: Flow, numberOf: (index: number) => number = lineOf): readonly Problem[] => {
  const keys = new Set<string>()
  let trigger: BlockKind | undefined
  const found = lines.map((line, index) => {
    const { block: said } = line
    if (isTrigger(said)) trigger = said.kind
    if ('key' in said) keys.add(said.key)
    const needsMessage = said.kind === 'react' || said.kind === 'delete_message'
    return {
      line: numberOf(index),
      message:
        placeProblem(lines, index, line) ??
        block.problem?.(said) ??
        (needsMessage && trigger && withoutMessage.has(trigger) ? problems.noMessage : undefined) ??
        (index >= mostBlocks ? problems.notSoMany(1, mostBlocks) : undefined) ??
        (keys.size > mostKeys ? problems.notSoMany(1, mostKeys) : undefined),
    }
  })
  return [{ line: 1, message: nameLine.problem?.({ name }) }, ...found].flatMap(({ line, message }) =>
    message === undefined ? [] : [{ line, message }],
  )
}

const needs: Partial<Record<BlockKind, string>> = {
  send: 'send',
  reply: 'send',
  poll: 'send',
  react: 'react',
  add_role: 'manage_roles',
  remove_role: 'manage_roles',
  delete_message: 'manage_messages',
  timeout: 'kick',
}

export const neededPermissions = ({ lines }: Flow) => [
  ...new Set(lines.flatMap((line) => needs[line.block.kind] ?? [])),
]
