/**
 * Generates code from the texts in src/l10n: the class `L` with a member for every message, and one class for each locale. If a
 * locale lacks a text, it uses that of its language, or else the English one.
 *
 * `messages.json` lists the messages of the catalogue; their texts are in `messages`, one file for each locale. The other
 * messages are in `page_messages`, one file for each subject, with all their texts. Texts for the web pages of a home node are
 * also written to the node's folder.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const source = join(import.meta.dirname, '../src/l10n')
const target = join(source, 'gen')
const nodeTarget = join(import.meta.dirname, '../core/node/gen')

const locales =
  'bg cs da de el en en_GB es es_419 fi fr hi hr hu it ja ko lt nb nl pl pt pt_BR ro ru sv th tr uk vi zh zh_TW'.split(
    ' ',
  )

const read = (path) => JSON.parse(readFileSync(path, 'utf8'))
const pageMessages = readdirSync(join(source, 'page_messages')).flatMap((file) =>
  Object.entries(read(join(source, 'page_messages', file))).map(([name, message]) => ({ name, ...message })),
)
const messages = [...read(join(source, 'messages.json')), ...pageMessages]
const names = messages.map(({ name }) => name)
const duplicates = names.filter((name, index) => names.indexOf(name) !== index)
if (duplicates.length > 0) throw new Error(`There are two messages called ${duplicates}`)

const className = (locale) =>
  `L${locale
    .split('_')
    .map((part) => part[0].toUpperCase() + part.slice(1).toLowerCase())
    .join('')}`

/**
 * Turns a text into a JavaScript expression: "{count, plural, one {a file} other {{count} files}}" becomes a call of `plural`.
 * `args` has the names that may stand in braces.
 */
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

  /** Reads an argument, behind its opening brace. */
  const readArgument = () => {
    const [, name, kind] = expect('(\\w+)(?:, (plural|select),)?')
    if (!(name in args)) throw new Error(`"${text}" shows ${name}, which is no argument`)
    if (!kind) {
      expect('\\}')
      return name
    }
    const cases = []
    while (text[at] !== '}') {
      const [, key] = expect(' (\\w+) \\{')
      cases.push(`${JSON.stringify(key)}: ${readText(true)}`)
      expect('\\}')
    }
    expect('\\}')
    return `this.${kind}(${name}, { ${cases.join(', ')} })`
  }

  /** Reads literal text and arguments, up to the end of the text or of a case. */
  const readText = (isCase) => {
    const found = []
    let literal = ''
    while (at < text.length && !(isCase && text[at] === '}')) {
      const character = text[at++]
      if (character !== '{') {
        literal += character
        continue
      }
      if (literal) found.push(JSON.stringify(literal))
      literal = ''
      found.push(readArgument())
    }
    if (literal || found.length === 0) found.push(JSON.stringify(literal))
    // the first operand has to be a string, so that `+` joins numbers instead of adding them
    return found[0][0] === '"' || found[0].startsWith('this.') ? found.join(' + ') : `"" + ${found.join(' + ')}`
  }

  return readText(false)
}

const parameters = (args) => {
  const names = Object.entries(args)
  const type = (kind) => (kind === 'number' ? 'number' : 'string')
  if (names.length === 1) return `${names[0][0]}: ${type(names[0][1])}`
  return `{ ${names.map(([name]) => name).join(', ')} }: { ${names.map(([name, kind]) => `${name}: ${type(kind)}`).join('; ')} }`
}

const member = ({ name, args }, text) =>
  args ? `  ${name}(${parameters(args)}) { return ${expression(text, args)} }` : `  ${name} = ${JSON.stringify(text)}`

/** French has a space before these signs, which must not become a line break. */
const typography = {
  fr: (text) => text.replace(/ ([:;?!%»])/g, '\u00a0$1').replace(/« /g, '«\u00a0'),
}

const textsOf = (locale) => {
  const path = join(source, 'messages', `${locale}.json`)
  const typeset = typography[locale] ?? ((text) => text)
  const texts = [
    ...(existsSync(path) ? Object.entries(read(path)) : []),
    ...pageMessages.filter(({ texts }) => locale in texts).map(({ name, texts }) => [name, texts[locale]]),
  ]
  return Object.fromEntries(texts.map(([name, text]) => [name, typeset(text)]))
}

const write = (name, lines, folder = target) => {
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, name), `${lines.join('\n')}\n`)
}

const english = textsOf('en')

write('l.ts', [
  "import { MessageSet } from '../message_set'",
  'export abstract class L extends MessageSet {',
  ...messages.map(({ name, args, note }) => {
    const comment = [english[name], note].filter(Boolean).join(' — ').replaceAll('*/', '')
    // a function without a body can't destructure its argument
    const declaration = args
      ? `abstract ${name}(${parameters(args).replace(/^\{[^:]*\}:/, 'args:')}): string`
      : `abstract ${name}: string`
    return `  /** ${comment.replaceAll('\n', ' ')} */\n  ${declaration}`
  }),
  '}',
  '/** Errors of the page half of the core and of the host that the error catalogue lacks. */',
  'export const pageErrors: readonly { text: string; message: keyof L; counted?: boolean }[] = [',
  ...pageMessages
    .filter(({ error }) => error)
    .map(({ name }) => `  { text: ${JSON.stringify(english[name])}, message: ${JSON.stringify(name)} },`),
  ']',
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

/** A text, or a function that takes the arguments as `L` does. */
const nodeText = (texts, { name, args }) =>
  args ? `(${parameters(args)}) => ${expression(texts[name], args)}` : JSON.stringify(texts[name])

const nodeMessages = pageMessages.filter(({ node }) => node)

write(
  'texts.ts',
  [
    "/** The texts of the node's own web pages, by locale. */",
    'export const texts = {',
    ...locales
      .filter((locale) => nodeMessages.some(({ texts }) => locale in texts))
      .flatMap((locale) => {
        const texts = { ...english, ...textsOf(locale.split('_')[0]), ...textsOf(locale) }
        return [
          `  ${locale}: {`,
          ...nodeMessages.map((message) => `    ${message.name}: ${nodeText(texts, message)},`),
          '  },',
        ]
      }),
    '}',
  ],
  nodeTarget,
)

/** A text as a TypeScript type, in which "{name}" stands for any text. */
const textType = (text) =>
  `\`${text
    .replace(/[\\`]|\$(?=\{)/g, '\\$&')
    .replaceAll('\n', '\\n')
    .replace(/\{\w+\}/g, `\${string}`)}\``

write('errors.ts', [
  '/** Every error that can be translated, as its English text. */',
  'export type KnownError =',
  ...read(join(source, 'error_catalog.json')).map(({ text }) => `  | ${textType(text)}`),
  ...pageMessages.filter(({ error }) => error).map(({ name }) => `  | ${textType(english[name])}`),
])
