/** Fills the placeholders in a bot's texts, such as `{user}`. Braces within filled values aren't replaced again. */
import { longestText } from '../../../model/rows'
import type { BotEvent, BotValue, BotWorld } from './world'

/** The text after a command, or all of a message without one, with its words and their positions. */
const givenIn = ({ text }: BotEvent) => {
  const whole = text.replace(/^\/\S*\s*/, '')
  return { whole, words: [...whole.matchAll(/\S+/g)] }
}
type Given = ReturnType<typeof givenIn>

/** The text from a word on, counted from 1, with the blanks between the words. */
const restFrom = ({ whole, words }: Given, index: number) =>
  whole.slice(words[Math.max(index, 1) - 1]?.index ?? whole.length).trimEnd()

/** `{member.points}` */
const valueNamed = /^(member|community)\.(.+)$/
/** `{arg2}` is the second word, `{args2}` the text from there on, `{args}` all of it. */
const argumentNamed = /^(args?)(\d{0,2})$/

const fillOne = (name: string, event: BotEvent, given: Given, world: BotWorld) => {
  if (name === 'user') return event.memberId && world.mention(event.memberId)
  if (name === 'user.name') return event.memberId && world.nameOf(event.memberId)
  if (name === 'channel') return event.channelId && world.channelName(event.channelId)
  const [, scope, key = ''] = valueNamed.exec(name) ?? []
  if (scope === 'member' || scope === 'community') return String(world.value(scope, event.memberId, key))
  const [, kind, position] = argumentNamed.exec(name) ?? []
  if (kind) {
    if (position === '') return kind === 'args' ? given.whole : undefined
    return kind === 'args' ? restFrom(given, Number(position)) : (given.words[Number(position) - 1]?.[0] ?? '')
  }
  // `{Yes.|No.|Maybe.}`
  const choices = name.split('|')
  return choices.length > 1 ? choices[Math.floor(world.random() * choices.length)] : undefined
}

/**
 * Unknown placeholders stay as they were typed. All filled values together are cut to `longestText`, so that a text with many
 * placeholders takes little time and memory.
 */
export const fill = (text: string, event: BotEvent, world: BotWorld) => {
  const given = givenIn(event)
  let room = longestText
  return text.replace(/\{([^{}]*)\}/g, (typed, name: string) => {
    if (room === 0) return ''
    const filled = (fillOne(name, event, given, world) ?? typed).slice(0, room)
    room -= filled.length
    return filled
  })
}

/** Undefined if the value isn't a whole number. */
export const asNumber = (value: BotValue) =>
  typeof value === 'number' || /^-?\d{1,15}$/.test(value) ? Number(value) : undefined

export const filledValue = (value: BotValue, event: BotEvent, world: BotWorld): BotValue => {
  if (typeof value === 'number') return value
  const text = fill(value, event, world).trim().slice(0, 200)
  return asNumber(text) ?? text
}
