/** Which triggers an event sets off. */
import { type Block, isTrigger } from './blocks'
import type { Flow } from './flow'
import type { BotEvent } from './world'

const twoDigits = (value: number) => String(value).padStart(2, '0')

export const isIn = (channel: string | null, { channelId }: BotEvent) => channel === null || channel === `#${channelId}`

export const isCommand = (name: string, text: string) =>
  text.split(/\s/, 1)[0]?.toLowerCase() === `/${name.toLowerCase()}`

/** Ignores the variation selector, which some devices add to an emoji and others don't. */
const isSameEmoji = (a: string, b: string) => a.replaceAll('\ufe0f', '') === b.replaceAll('\ufe0f', '')

const isSetOff = (block: Block, index: number, event: BotEvent) => {
  const { kind, text } = event
  switch (block.kind) {
    case 'when_message':
      // messages in conversations set off only commands
      return kind === 'message' && event.conversationId === undefined && isIn(block.channel, event)
    case 'when_command':
      return kind === 'message' && isCommand(block.name, text)
    case 'when_reaction':
      return (
        kind === 'reaction' &&
        block.removed === (event.removed ?? false) &&
        (block.emoji === null || isSameEmoji(block.emoji, text)) &&
        isIn(block.channel, event)
      )
    case 'when_button':
      return kind === 'button' && block.id === text
    case 'when_time':
      return kind === 'time' && `${twoDigits(block.hour)}:${twoDigits(block.minute)}` === text
    case 'when_every':
      return kind === 'every' && event.index === index
    default:
      return block.kind === `when_${kind}`
  }
}

/** The indexes of the triggers that an event sets off, from top to bottom. */
export const triggersOf = ({ lines }: Flow, event: BotEvent) =>
  lines.flatMap(({ block }, index) => (isTrigger(block) && isSetOff(block, index, event) ? [index] : []))
