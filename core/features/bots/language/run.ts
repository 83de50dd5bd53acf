/**
 * Runs a bot's rules. They have no loops, so to continue after a "wait", only the next line and the event have to be stored.
 */
import { CoreError } from '../../../../src/core_bridge/native_core'
import { type BlockKind, type BlockOf, isTrigger } from './blocks'
import { conditionsHold } from './conditions'
import type { Flow, FlowLine } from './flow'
import { asNumber, fill, filledValue } from './placeholders'
import type { BotAction, BotEvent, BotWorld } from './world'

/** Messages that a rule may send without a "wait" between them. More are taken for a mistake: the rule stops with an error. */
const mostSent = 5
const sends: ReadonlySet<BlockKind> = new Set(['send', 'reply', 'dm', 'poll'])

type QuietBlock = BlockOf<'set' | 'add' | 'clear' | 'pick' | 'remind'>

export interface Waiting {
  readonly seconds: number
  /** The index of the line to continue with. */
  readonly index: number
  readonly event: BotEvent
}

const filledAction = (action: BotAction, event: BotEvent, world: BotWorld): BotAction => {
  const filled = (text: string) => fill(text, event, world)
  switch (action.kind) {
    case 'send':
    case 'reply':
      return { ...action, text: filled(action.text), buttons: action.buttons.map(filled) }
    case 'dm':
      return { ...action, text: filled(action.text) }
    case 'poll':
      return { ...action, question: filled(action.question), options: action.options.map(filled) }
    default:
      return action
  }
}

/** The index of the last line that is nested under the line at `index`; `index` itself if there is none. */
const lastInside = (lines: readonly FlowLine[], index: number) => {
  const depth = lines[index]?.depth ?? 0
  const next = lines.findIndex((line, at) => at > index && line.depth <= depth)
  return (next < 0 ? lines.length : next) - 1
}

/**
 * Runs a block that has no effect on other people yet. Returns the event for the next blocks, since "pick" changes which member
 * they are about.
 */
const runQuietly = async (block: QuietBlock, event: BotEvent, world: BotWorld): Promise<BotEvent> => {
  const { memberId } = event
  switch (block.kind) {
    case 'set':
      world.setValue(block.scope, memberId, block.key, filledValue(block.value, event, world))
      return event
    case 'add': {
      const before = asNumber(world.value(block.scope, memberId, block.key)) ?? 0
      world.setValue(block.scope, memberId, block.key, before + block.amount)
      return event
    }
    case 'clear':
      world.clear(block.key)
      return event
    case 'pick': {
      const holders = world.holders(block.key)
      return { ...event, memberId: holders[Math.floor(world.random() * holders.length)] ?? '' }
    }
    case 'remind': {
      const minutes = asNumber(fill(block.minutes, event, world).trim()) ?? 0
      if (minutes > 0) await world.remind(fill(block.text, event, world), minutes, event)
      return event
    }
  }
}

/**
 * Runs from a line to the end of its trigger, or to a "wait", which it returns. `onMatched` is called for each "if" and
 * "otherwise" whose blocks run.
 */
export const run = async (
  { lines }: Flow,
  start: number,
  firstEvent: BotEvent,
  world: BotWorld,
  onMatched: (index: number) => void = () => {},
): Promise<Waiting | undefined> => {
  let event = firstEvent
  let sent = 0
  for (let index = start; index < lines.length; index++) {
    const line = lines[index]
    if (!line || isTrigger(line.block)) return undefined
    const block = line.block
    switch (block.kind) {
      case 'if': {
        if (conditionsHold(block, event, world)) {
          onMatched(index)
          break
        }
        index = lastInside(lines, index)
        const next = lines[index + 1]
        if (next?.block.kind === 'else' && next.depth === line.depth) {
          // continue inside the "otherwise"
          index++
          onMatched(index)
        }
        break
      }
      case 'else':
        // only reached after the blocks of its "if" have run, so its own are skipped
        index = lastInside(lines, index)
        break
      case 'stop':
        return undefined
      case 'wait':
        return { seconds: block.seconds, index: index + 1, event }
      case 'set':
      case 'add':
      case 'clear':
      case 'pick':
      case 'remind':
        event = await runQuietly(block, event, world)
        break
      default:
        if (sends.has(block.kind) && ++sent > mostSent) throw new CoreError('the bot is sending too many messages')
        await world.act(filledAction(block, event, world), event)
    }
  }
  return undefined
}
