/** Fills what stands in braces into the texts of a bot, once: what comes in isn't looked through again. */
import { longestText } from '../../../model/rows'
import type { BotEvent, BotWorld, KeptValue } from './world'

/** What follows a command, or the whole of another message, and its words with where they begin. */
const givenIn = ({ text }: BotEvent) => {
  const whole = text.replace(/^\/\S*\s*/, '')
  return { whole, words: [...whole.matchAll(/\S+/g)] }
}
type Given = ReturnType<typeof givenIn>

/** The words from a place on, with the blanks between them. */
const restFrom = ({ whole, words }: Given, index: number) =>
  whole.slice(words[Math.max(index, 1) - 1]?.index ?? whole.length).trimEnd()

const valueNamed = /^(member|community)\.(.+)$/
const argumentNamed = /^(args?)(\d{0,2})$/

const fillOne = (name: string, event: BotEvent, given: Given, world: BotWorld) => {
  if (name === 'user') return event.memberId && world.mention(event.memberId)
  if (name === 'user.name') return event.memberId && world.nameOf(event.memberId)
  if (name === 'channel') return event.channelId && world.channelName(event.channelId)
  const [, scope, key = ''] = valueNamed.exec(name) ?? []
  if (scope === 'member' || scope === 'community') return String(world.value(scope, event.memberId, key))
  const [, kind, place] = argumentNamed.exec(name) ?? []
  if (kind) {
    if (place === '') return kind === 'args' ? given.whole : undefined
    return kind === 'args' ? restFrom(given, Number(place)) : (given.words[Number(place) - 1]?.[0] ?? '')
  }
  const choices = name.split('|')
  return choices.length > 1 ? choices[Math.floor(world.random() * choices.length)] : undefined
}

/** Those that mean nothing stay as they were typed. However often a text repeats what came in, it is filled in no time. */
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

/** Nothing for what is no number. */
export const asNumber = (value: KeptValue) =>
  typeof value === 'number' || /^-?\d{1,15}$/.test(value) ? Number(value) : undefined

export const filledValue = (value: KeptValue, event: BotEvent, world: BotWorld): KeptValue => {
  if (typeof value === 'number') return value
  const text = fill(value, event, world).trim().slice(0, 200)
  return asNumber(text) ?? text
}
