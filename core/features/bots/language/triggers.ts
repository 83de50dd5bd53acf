/** Which triggers an event sets off. */
import { type Block, isTrigger } from './blocks'
import type { Flow } from './flow'
import type { BotEvent } from './world'

const two = (value: number) => String(value).padStart(2, '0')

export const isIn = (channel: string | null, { channelId }: BotEvent) => channel === null || channel === `#${channelId}`

export const isCommand = (name: string, text: string) =>
  text.split(/\s/, 1)[0]?.toLowerCase() === `/${name.toLowerCase()}`

/** Ignores the variation selector, which some devices add to an emoji and others don't. */
const isSameEmoji = (a: string, b: string) => a.replaceAll('\ufe0f', '') === b.replaceAll('\ufe0f', '')

const fits = (said: Block, index: number, event: BotEvent) => {
  const { kind, text } = event
  switch (said.kind) {
    case 'when_message':
      // messages in conversations set off only commands
      return kind === 'message' && event.conversationId === undefined && isIn(said.channel, event)
    case 'when_command':
      return kind === 'message' && isCommand(said.name, text)
    case 'when_reaction':
      return (
        kind === 'reaction' &&
        said.removed === (event.removed ?? false) &&
        (said.emoji === null || isSameEmoji(said.emoji, text)) &&
        isIn(said.channel, event)
      )
    case 'when_button':
      return kind === 'button' && said.id === text
    case 'when_time':
      return kind === 'time' && `${two(said.hour)}:${two(said.minute)}` === text
    case 'when_every':
      return kind === 'every' && event.index === index
    default:
      return said.kind === `when_${kind}`
  }
}

/** The indexes of the triggers that an event sets off, from top to bottom. */
export const triggersOf = ({ lines }: Flow, event: BotEvent) =>
  lines.flatMap(({ block: said }, index) => (isTrigger(said) && fits(said, index, event) ? [index] : []))
