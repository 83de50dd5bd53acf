/** Checks that every locale has all texts, with their placeholders and the plural forms that the language needs. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'

type Texts = Readonly<Record<string, string>>

interface Message {
  readonly name: string
  readonly args?: Readonly<Record<string, 'text' | 'number'>>
  /** The English text is used in all languages. */
  readonly same?: true
  readonly plural?: true
  /** Regions that have a text of their own. */
  readonly regions?: readonly string[]
}

const folder = import.meta.dirname
const read = <T>(path: string): T => JSON.parse(readFileSync(join(folder, path), 'utf8'))
const catalogue = read<readonly Message[]>('messages.json')
const written = new Set(readdirSync(join(folder, 'messages')))

/**
 * Messages outside of the catalogue. Taiwan has Chinese texts of its own for all of them, other regions only where they differ.
 */
const pageMessages = readdirSync(join(folder, 'page_messages'))
  .flatMap((file) =>
    Object.entries(read<Record<string, Omit<Message, 'name'> & { texts: Texts }>>(`page_messages/${file}`)),
  )
  .map(([name, message]) => ({ ...message, name, regions: message.same ? [] : ['zh_TW'] }))

const messages: readonly Message[] = [...catalogue, ...pageMessages]

const textsOf = (locale: string): Texts => ({
  ...read<Texts>(`messages/${locale}.json`),
  ...Object.fromEntries(
    pageMessages.flatMap(({ name, texts: { [locale]: text } }) => (text === undefined ? [] : [[name, text]])),
  ),
})

/** The names of the forms of each plural in a text. A form may contain placeholders. */
const pluralForms = (text: string) =>
  Array.from(text.matchAll(/, plural,((?: \w+ \{(?:[^{}]|\{[^{}]*\})*\})+)\}/g), ([, forms = '']) =>
    Array.from(forms.matchAll(/ (\w+) \{(?:[^{}]|\{[^{}]*\})*\}/g), ([, form = '']) => form),
  )

/** Describes what is wrong with a text, if anything. Unknown placeholders and open braces already fail the build. */
const fault = ({ args = {}, plural }: Message, text: string, categories: ReadonlySet<string>) => {
  if (text.trim() === '') return 'empty'
  const lost = Object.keys(args).filter((name) => !text.includes(`{${name}}`) && !text.includes(`{${name},`))
  if (lost.length > 0) return `lost ${lost}`
  const plurals = pluralForms(text)
  if (Boolean(plural) !== plurals.length > 0) return plural ? 'has no plural' : 'has a plural'
  const missing = plurals
    // A single form is enough if it fits every number. "many" is for millions in some languages and for fractions in others.
    .filter((forms) => forms.some((form) => form !== 'zero' && form !== 'other'))
    .flatMap((forms) => [...categories].filter((category) => category !== 'many' && !forms.includes(category)))
  return missing.length > 0 ? `lacks the forms ${missing}` : undefined
}

const languages = 'bg cs da de el en es fi fr hi hr hu it ja ko lt nb nl pl pt ro ru sv th tr uk vi zh'.split(' ')

describe.each([...languages, 'en_GB', 'es_419', 'zh_TW'])('%s', (locale) => {
  const file = `${locale}.json`
  test.runIf(written.has(file))('is complete and well formed', () => {
    const texts = textsOf(locale)
    const isRegion = locale.includes('_')
    const categories = new Set(new Intl.PluralRules(locale.replace('_', '-')).resolvedOptions().pluralCategories)
    const faults = messages.flatMap((message) => {
      const { name, same, regions = [] } = message
      const text = texts[name]
      const wanted = isRegion ? regions.includes(locale) : locale === 'en' || !same
      if (text === undefined) return wanted ? [`${name}: missing`] : []
      const found = fault(message, text, categories)
      return found ? [`${name}: ${found}: ${text}`] : []
    })
    expect(faults).toEqual([])
  })
})
