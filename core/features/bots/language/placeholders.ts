/** Fills what stands in braces into the texts of a bot, once: what comes in isn't looked through again. */
import type { BotEvent, BotWorld, KeptValue } from './world'

/** What follows a command, or the whole of another message. */
const argumentsOf = (text: string) => text.replace(/^\/\S*\s*/, '')

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)

/** The words from a place on, with the blanks between them. */
const restFrom = (text: string, place: number) => {
  let rest = text.trim()
  for (let skipped = 1; skipped < place; skipped++) rest = rest.replace(/^\S+\s*/, '')
  return rest
}

const valueNamed = /^(member|community)\.(.+)$/
const argumentNamed = /^(args?)(\d{0,2})$/

const fillOne = (name: string, event: BotEvent, world: BotWorld) => {
  if (name === 'user') return event.memberId && world.mention(event.memberId)
  if (name === 'user.name') return event.memberId && world.nameOf(event.memberId)
  if (name === 'channel') return event.channelId && world.channelName(event.channelId)
  const [, scope, key = ''] = valueNamed.exec(name) ?? []
  if (scope === 'member' || scope === 'community') return String(world.value(scope, event.memberId, key))
  const [, kind, place] = argumentNamed.exec(name) ?? []
  if (kind) {
    const given = argumentsOf(event.text)
    if (place === '') return kind === 'args' ? given : undefined
    return kind === 'args' ? restFrom(given, Number(place)) : (wordsOf(given)[Number(place) - 1] ?? '')
  }
  const choices = name.split('|')
  return choices.length > 1 ? choices[Math.floor(world.random() * choices.length)] : undefined
}

/** Those that mean nothing stay as they were typed. */
export const fill = (text: string, event: BotEvent, world: BotWorld) =>
  text.replace(/\{([^{}]*)\}/g, (typed, name: string) => fillOne(name, event, world) ?? typed)

/** Nothing for what is no number. */
export const asNumber = (value: KeptValue) =>
  typeof value === 'number' || /^-?\d{1,15}$/.test(value) ? Number(value) : undefined

export const filledValue = (value: KeptValue, event: BotEvent, world: BotWorld): KeptValue => {
  if (typeof value === 'number') return value
  const text = fill(value, event, world).trim().slice(0, 200)
  return asNumber(text) ?? text
}
