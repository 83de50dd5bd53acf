/**
 * Makes the message set's classes from the texts in src/l10n/messages: `L` with a member for every message, and one
 * class a locale. A text that a locale lacks falls back to its language, then to English.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const source = join(import.meta.dirname, '../src/l10n')
const target = join(source, 'gen')

const locales =
  'bg cs da de el en en_GB es es_419 fi fr hi hr hu it ja ko lt nb nl pl pt pt_BR ro ru sv th tr uk vi zh zh_TW'.split(
    ' ',
  )

const read = (path) => JSON.parse(readFileSync(path, 'utf8'))
const messages = read(join(source, 'messages.json'))

const className = (locale) =>
  `L${locale
    .split('_')
    .map((part) => part[0].toUpperCase() + part.slice(1).toLowerCase())
    .join('')}`

/** Turns a text into a JavaScript expression. Arguments are the names in `args`. */
const expression = (text, args) => {
  let at = 0

  const expect = (pattern) => {
    const found = new RegExp(pattern, 'y')
    found.lastIndex = at
    const match = found.exec(text)
    if (!match) throw new Error(`character ${at} of "${text}": expected ${pattern}`)
    at = found.lastIndex
    return match
  }

  const argument = () => {
    const [, name, kind] = expect('(\\w+)(?:, (plural|select),)?')
    if (!(name in args)) throw new Error(`"${text}" shows ${name}, which is no argument`)
    if (!kind) {
      expect('\\}')
      return name
    }
    const cases = []
    while (text[at] !== '}') {
      const [, key] = expect(' (\\w+) \\{')
      cases.push(`${JSON.stringify(key)}: ${pieces(true)}`)
      expect('\\}')
    }
    expect('\\}')
    return `this.${kind}(${name}, { ${cases.join(', ')} })`
  }

  const pieces = (nested) => {
    const found = []
    let literal = ''
    while (at < text.length && !(nested && text[at] === '}')) {
      const character = text[at++]
      if (character !== '{') {
        literal += character
        continue
      }
      if (literal) found.push(JSON.stringify(literal))
      literal = ''
      found.push(argument())
    }
    if (literal || found.length === 0) found.push(JSON.stringify(literal))
    // a leading text makes the sum a text even where it begins with numbers
    return found[0][0] === '"' || found[0].startsWith('this.') ? found.join(' + ') : `"" + ${found.join(' + ')}`
  }

  return pieces(false)
}

const parameters = (args) => {
  const names = Object.entries(args)
  const type = (kind) => (kind === 'number' ? 'number' : 'string')
  if (names.length === 1) return `${names[0][0]}: ${type(names[0][1])}`
  return `{ ${names.map(([name]) => name).join(', ')} }: { ${names.map(([name, kind]) => `${name}: ${type(kind)}`).join('; ')} }`
}

const member = ({ name, args }, text) =>
  args ? `  ${name}(${parameters(args)}) { return ${expression(text, args)} }` : `  ${name} = ${JSON.stringify(text)}`

/** French keeps a blank before these signs, at which no line may break. */
const typography = {
  fr: (text) => text.replace(/ ([:;?!%»])/g, '\u00a0$1').replace(/« /g, '«\u00a0'),
}

const textsOf = (locale) => {
  const path = join(source, 'messages', `${locale}.json`)
  if (!existsSync(path)) return {}
  const set = typography[locale] ?? ((text) => text)
  return Object.fromEntries(Object.entries(read(path)).map(([name, text]) => [name, set(text)]))
}

const write = (name, lines) => writeFileSync(join(target, name), `${lines.join('\n')}\n`)

mkdirSync(target, { recursive: true })

const english = textsOf('en')

write('l.ts', [
  "import { MessageSet } from '../message_set'",
  'export abstract class L extends MessageSet {',
  ...messages.map(({ name, args, note }) => {
    const says = [english[name], note].filter(Boolean).join(' — ').replaceAll('*/', '')
    const declaration = args
      ? `abstract ${name}(${parameters(args).replace(/^\{[^:]*\}:/, 'args:')}): string`
      : `abstract ${name}: string`
    return `  /** ${says.replaceAll('\n', ' ')} */\n  ${declaration}`
  }),
  '}',
])

for (const locale of locales) {
  const texts = textsOf(locale)
  const language = locale.split('_')[0]
  const isRegion = language !== locale
  const parent = isRegion ? className(language) : 'L'
  write(`${locale}.ts`, [
    `import { ${parent} } from './${isRegion ? language : 'l'}'`,
    `export class ${className(locale)} extends ${parent} {`,
    `  override readonly localeName: string = ${JSON.stringify(locale)}`,
    ...messages
      .filter(({ name }) => !isRegion || name in texts)
      .map((message) => member(message, texts[message.name] ?? english[message.name]).replace(/^ {2}/, '  override ')),
    '}',
  ])
}
