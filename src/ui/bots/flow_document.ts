/** The data format of a bot's rules in the editor: all kinds of blocks, with the initial fields of each. */

export type Fields = Readonly<Record<string, unknown>>

/** `kind` comes first, then the fields in the order in which the dialog shows them. */
export interface BotBlock extends Fields {
  readonly kind: string
}

interface BotFlowLine {
  /** How many blocks this one is nested in. */
  readonly depth: number
  readonly block: BotBlock
}

export interface BotFlow {
  readonly name?: string
  readonly about?: string
  readonly lines: readonly BotFlowLine[]
}

/** Blocks can't be nested deeper: the core refuses such rules. */
export const deepestLevel = 8

export interface BotTest extends Fields {
  readonly test: string
}

export interface BotCondition {
  readonly not: boolean
  readonly test: BotTest
}

/** The initial fields of conditions. "#choose" and "@choose" mean that the person still has to choose a channel or role. */
const conditions = {
  text_contains: { text: 'hello' },
  text_matches: { pattern: '*hello*' },
  text_has_link: {},
  has_role: { role: '@choose' },
  joined_within: { days: 7 },
  channel_is: { channel: '#choose' },
  compare: { scope: 'member', key: 'points', op: '>=', value: 10 },
  chance: { percent: 50 },
} as const satisfies Readonly<Record<string, Fields>>
export type ConditionKind = keyof typeof conditions

export const conditionKinds = Object.keys(conditions) as readonly ConditionKind[]

export const newTest = (kind: ConditionKind): BotTest => ({ test: kind, ...conditions[kind] })

const isCondition = (value: unknown): value is BotCondition =>
  typeof value === 'object' && value !== null && 'not' in value && 'test' in value

/** The conditions of an "if". */
export const conditionsOf = ({ conds }: BotBlock): readonly BotCondition[] =>
  Array.isArray(conds) ? conds.filter(isCondition) : []

/** The initial fields of blocks. Null is any emoji, and any channel or the one where it happened. */
const blocks = {
  when: {
    when_message: { channel: null },
    when_command: { name: 'hello', description: '', args: '' },
    when_join: {},
    when_leave: {},
    when_reaction: { removed: false, emoji: null, channel: null },
    when_button: { id: 'OK' },
    when_time: { hour: 9, minute: 0 },
    when_every: { minutes: 60 },
    when_event_starts: {},
  },
  if: {
    if: { any: false, conds: [{ not: false, test: newTest('text_contains') }] },
    else: {},
  },
  do: {
    send: { text: 'Hello!', channel: null, buttons: [] },
    reply: { text: 'Hello, {user}!', buttons: [] },
    react: { emoji: '👍' },
    dm: { text: 'Hello!' },
    add_role: { role: '@choose' },
    remove_role: { role: '@choose' },
    timeout: { minutes: 10 },
    delete_message: {},
    set: { scope: 'member', key: 'points', value: 0 },
    add: { scope: 'member', key: 'points', amount: 1 },
    clear: { key: 'points' },
    pick: { key: 'points' },
    poll: { question: 'Yes or no?', options: ['Yes', 'No'] },
    remind: { text: 'Reminder!', minutes: '30' }, // a text, since it can also be a placeholder such as {args}
    wait: { seconds: 5 },
    stop: {},
  },
} as const satisfies Readonly<Record<string, Readonly<Record<string, Fields>>>>

/** All kinds of blocks, in the groups and the order in which they are offered. */
export const blockGroups = Object.entries(blocks).map(([group, kinds]) => ({ group, kinds: Object.keys(kinds) }))

const allBlocks: Readonly<Record<string, Fields>> = { ...blocks.when, ...blocks.if, ...blocks.do }

export const newBlock = (kind: string): BotBlock => ({ kind, ...allBlocks[kind] })

const isTrigger = ({ kind }: BotBlock) => kind.startsWith('when')

/** How deep a new block is nested below the block above it. */
export const depthAfter = (above: BotFlowLine | undefined, block: BotBlock) => {
  if (isTrigger(block)) return 0
  if (!above) return 1
  const holdsOthers = isTrigger(above.block) || above.block.kind === 'if' || above.block.kind === 'else'
  return above.depth + (holdsOthers ? 1 : 0)
}

/** The number of a block's line in the text of the rules, which starts with two lines about the bot. */
export const lineNumberInText = (index: number) => index + 3

const twoDigits = (value: unknown) => String(value).padStart(2, '0')

/** The test event that triggers a bot whose rules begin with this block. Empty for a message, or if no test event fits. */
export const testEventFor = (
  trigger: BotBlock | undefined,
): { readonly testEvent?: string; readonly testText?: string } => {
  switch (trigger?.kind) {
    case 'when_command':
      return { testText: `/${trigger.name}` }
    case 'when_reaction':
      return { testEvent: 'reaction', testText: String(trigger.emoji ?? '👍') }
    case 'when_button':
      return { testEvent: 'button', testText: String(trigger.id) }
    case 'when_time':
      return { testEvent: 'time', testText: `${twoDigits(trigger.hour)}:${twoDigits(trigger.minute)}` }
    case 'when_join':
      return { testEvent: 'join' }
    case 'when_leave':
      return { testEvent: 'leave' }
    case 'when_every':
      return { testEvent: 'every' }
    default:
      return {}
  }
}
