/**
 * Translates errors of the core, which are always in English, into the person's language. Each line is looked up in a catalogue
 * of everything that a core or a home node may report, causes included. Errors of the page itself are shown too.
 */
import { CoreError, messageOf } from '../core_bridge/native_core'
import { formatByteSize } from './byte_size'
import catalog from './error_catalog.json'
import { type L, pageErrors } from './gen/l'
import { tr } from './locales'
import { needLabel } from './need_label'

type MessageName = keyof L
type Entry = readonly [pattern: RegExp, message: MessageName, counted: boolean]

/** Texts may come from other people's nodes, so longer and more deeply nested ones are cut off. */
const longestText = 2000
const longestLine = 600
const deepestGroup = 3
/** The variable part of a known error is a name, an address or a few words. */
const longestPart = 120
/** Of a text that isn't in the catalogue. */
const longestQuote = 240

/**
 * Makes a pattern of a catalogue text: "{name}" matches any text. A counted text is written in the plural, and matches the
 * singular too.
 */
const patternOf = (english: string, counted: boolean) => {
  const pattern = english.replace(/[.*+?^$()|[\]\\]/g, '\\$&').replace(/\{(\w+)\}/g, '(?<$1>[\\s\\S]+?)')
  return new RegExp(`^${counted ? pattern.replace(/(minutes|days)/, '$1?').replace('tries', 'tr(?:ies|y)') : pattern}$`)
}

let entries: readonly Entry[] | undefined

/** Made when the first error is shown. */
const errorCatalog = () => {
  entries ??= [...catalog, ...pageErrors].map(({ text, message, counted = false }) => [
    patternOf(text, counted),
    message as MessageName,
    counted,
  ])
  return entries
}

/** A code that a node may put before its error, such as "NotFound: ". This version's nodes send none. */
const nodeCode =
  /^(Unauthorized|NotAllowed|NotFound|Conflict|Moved|RateLimited|Invalid|Unsupported|Internal)(?: \{[^}]*\})?: ([\s\S]*)$/
/** Such as "DEVICE_REMOVED: ". */
const leadingCode = /^[A-Z][A-Z0-9_]+: /
const wait = /^(\d+) (day|hour|minute|second)s?$/
const size = /^([\d.]+) MB$/

/**
 * Marks a text that isn't in the catalogue as another server's words. Otherwise a server could have people believe that Velwyn
 * says "You were signed out. Confirm your words at …".
 */
const asOthersWords = (text: string) => tr.errOthersWords(text.slice(0, longestQuote))
/** Whether a part is so long, or has several sentences, that people could take it for Velwyn's own words. */
const isSpeech = (part: string) => part.length > longestPart || /[.!?…]\s+\S|[。！？]./.test(part)

/** Translates a part of an error that its pattern has found: a time, a size, another error, or a name, which stays as it is. */
const translateGroup = (group: string, depth: number): string => {
  const [, count, unit] = wait.exec(group) ?? []
  if (count) {
    const number = Number(count)
    if (!Number.isSafeInteger(number)) return group
    if (unit === 'second') return tr.waitSeconds(number)
    return unit === 'day' ? tr.waitDays(number) : unit === 'hour' ? tr.waitHours(number) : tr.waitMinutes(number)
  }
  const [, megabytes] = size.exec(group) ?? []
  if (megabytes) return formatByteSize(tr, Number(megabytes) * 1024 ** 2)
  return (
    lookupErrorCatalog(group.replace(leadingCode, ''), depth + 1) ?? (isSpeech(group) ? asOthersWords(group) : group)
  )
}

/** Makes a message's text, with the translated parts that its pattern has found. */
const fill = (name: MessageName, groups: Readonly<Record<string, string>>, counted: boolean, depth: number) => {
  const message: unknown = tr[name]
  if (typeof message !== 'function') return String(message)
  if (counted) return message.call(tr, Number.parseInt(groups.count ?? '', 10) || 0) as string
  const translated = Object.entries(groups).map(
    ([argument, group]) =>
      [argument, argument === 'permission' ? needLabel(tr, group) : translateGroup(group, depth)] as const,
  )
  const [only] = translated
  return message.call(tr, translated.length === 1 && only ? only[1] : Object.fromEntries(translated)) as string
}

export const lookupErrorCatalog = (text: string, depth = 0): string | undefined => {
  if (text.length > longestLine || depth > deepestGroup) return undefined
  for (const [pattern, message, counted] of errorCatalog()) {
    const found = pattern.exec(text)
    if (found) return fill(message, found.groups ?? {}, counted, depth)
  }
  return undefined
}

const nodeCodeText = (code: string) => {
  switch (code) {
    case 'Unauthorized':
      return tr.nodeCodeUnauthorized
    case 'NotAllowed':
      return tr.nodeCodeNotAllowed
    case 'NotFound':
      return tr.nodeCodeNotFound
    case 'Conflict':
      return tr.nodeCodeConflict
    case 'Moved':
      return tr.nodeCodeMoved
    case 'RateLimited':
      return tr.nodeCodeRateLimited
    case 'Invalid':
      return tr.nodeCodeInvalid
    case 'Unsupported':
      return tr.nodeCodeUnsupported
    default:
      return tr.nodeCodeInternal
  }
}

const translateErrorLine = (line: string, isFromPage: boolean) => {
  const [, code, message = line] = nodeCode.exec(line) ?? []
  const text = message
    .replace(/^invalid: /, '') // may stand before a code
    .replace(/^Invalid: /, '')
    .replace(leadingCode, '')
  const translated = lookupErrorCatalog(text)
  if (translated !== undefined || isFromPage) return translated ?? text
  return code ? `${nodeCodeText(code)} ${asOthersWords(text)}` : asOthersWords(text)
}

/** Returns any error in the person's language. Texts that the catalogue lacks are marked as somebody else's words. */
export const errorText = (error: unknown): string => {
  // errors of the page itself may be translated already
  const isFromPage = error instanceof Error && !(error instanceof CoreError)
  const lines = messageOf(error)
    .slice(0, longestText)
    .trim()
    .split('\n')
    .map((line) => {
      const trimmed = line.trim()
      if (trimmed === '') return ''
      if (trimmed === 'Caused by:') return tr.causedByHeading
      const indent = line.slice(0, line.length - line.trimStart().length)
      const [, number, cause] = /^(\d+): ([\s\S]*)$/.exec(trimmed) ?? []
      return cause === undefined
        ? indent + translateErrorLine(trimmed, isFromPage)
        : `${indent}${number}: ${translateErrorLine(cause, isFromPage)}`
    })
  const text = lines.join('\n')
  if (/^https?:/.test(text)) return text // begins with an address, which has no capital
  const [first = ''] = text
  const isTurkish = tr.localeName.startsWith('tr')
  const capital = first === 'i' && isTurkish ? 'İ' : first.toUpperCase()
  return capital + text.slice(first.length)
}
