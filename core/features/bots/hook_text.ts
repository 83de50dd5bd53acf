/**
 * Turns what another service sends to a webhook into one message. Services use different formats but similar names for their
 * fields, so the text is found by these names.
 */

/** Fields with a text for people, the best ones first. Only the first that is found is used. */
const textFields = ['content', 'text', 'message', 'body', 'description', 'summary', 'details', 'reason', 'fallback']
const titles = ['title', 'subject', 'alertname', 'name', 'full_name', 'display_name', 'display_title']
const states = ['status', 'state', 'conclusion', 'action', 'severity', 'event', 'type']
const links = [
  'html_url',
  'web_url',
  'title_link',
  'permalink',
  'url',
  'link',
  'compare',
  'compare_url',
  'generatorURL',
]
const lists = [
  'embeds',
  'attachments',
  'alerts',
  'commits',
  'sections',
  'fields',
  'facts',
  'blocks',
  'elements',
  'items',
]
/** Fields whose objects may contain further text. */
const nestedFields = [
  ...['repository', 'project', 'issue', 'pull_request', 'merge_request', 'object_attributes', 'comment', 'release'],
  ...['workflow_run', 'check_run', 'build', 'pipeline', 'job', 'deployment', 'incident', 'monitor', 'check', 'alert'],
  ...['labels', 'annotations', 'data', 'object', 'payload', 'value', 'amount', 'text', 'message', 'body'],
]

const mostLines = 20
const mostOfList = 10
const deepest = 5

type Fields = Readonly<Record<string, unknown>>

const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The first of these fields that contains a text or number. */
const firstOf = (fields: Fields, names: readonly string[]) => {
  for (const name of names) {
    const value = fields[name]
    if (typeof value === 'string' && value.trim() !== '') return value.trim()
    if (typeof value === 'number') return String(value)
  }
  return undefined
}

const linesOf = (value: unknown, depth = 0): readonly string[] => {
  if (typeof value === 'string') return value.trim() === '' ? [] : [value.trim()]
  if (typeof value === 'number') return [String(value)]
  if (depth > deepest) return []
  if (Array.isArray(value)) return value.slice(0, mostOfList).flatMap((one) => linesOf(one, depth + 1))
  if (!isFields(value)) return []
  const text = firstOf(value, textFields)
  const title = firstOf(value, titles)
  const link = firstOf(value, links)
  // at the top level, the text mostly names the state itself
  const state = text === undefined || depth > 0 ? firstOf(value, states) : undefined
  const heading = [title, state].filter((part) => part !== undefined && part !== text).join(' · ')
  // entries of `fields` and `facts` have their text in `value`
  const content = text ?? firstOf(value, ['value']) ?? ''
  return [
    ...[heading, content].filter(Boolean),
    ...nestedFields.flatMap((name) => (isFields(value[name]) ? linesOf(value[name], depth + 1) : [])),
    ...lists.flatMap((name) => (Array.isArray(value[name]) ? linesOf(value[name], depth + 1) : [])),
    ...(link?.startsWith('http') ? [link] : []),
  ]
}

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** `curl -d` sends every text as a form. Real ones contain no blanks. */
const isForm = (type: string, body: string) =>
  type.startsWith('application/x-www-form-urlencoded') && body.includes('=') && !/\s/.test(body.trim())

/** Reads JSON of any content type, a form with JSON in `payload`, any other form, or plain text. */
const parsedBody = (type: string, body: string): unknown => {
  const whole = parsed(body)
  if (typeof whole !== 'string' || !isForm(type, body)) return whole
  const form = new URLSearchParams(body)
  const payload = form.get('payload')
  return payload === null ? Object.fromEntries(form) : parsed(payload)
}

/** Some services write links as `<https://…|text>`. */
const linkWithText = /<(https?:\/\/[^\s|<>]+)(?:\|([^<>\n]*))?>/g

const plainLink = (_written: string, address: string, text = '') =>
  text.trim() === '' || text === address ? address : `${text} (${address})`

export const hookText = (type: string, body: string) => {
  const lines = linesOf(parsedBody(type, body))
  return [...new Set(lines)].slice(0, mostLines).join('\n').replace(linkWithText, plainLink)
}
