/** The texts of the current language, and the loading of other languages. */
import { observable } from 'mobx'
import type { L } from './gen/l'

/** One file for each locale, loaded when it is first needed. */
const files = import.meta.glob<Record<string, new () => L>>(['./gen/*.ts', '!./gen/l.ts'])

const regionalLocales = new Set(['en_GB', 'es_419', 'pt_BR', 'zh_TW'])

const loaded = new Map<string, L>()

const current = observable.box<L | undefined>(undefined, { deep: false })

/**
 * The texts of the current language, for code without a view: errors, notifications, times. MobX reactions and computed values
 * that read a text run again when the language changes. Views use `useL`.
 */
export const tr = new Proxy({} as L, {
  get: (_target, name) => {
    const messages = current.get()
    if (!messages) throw new Error('No language has been loaded yet.')
    const message: unknown = Reflect.get(messages, name, messages)
    return typeof message === 'function' ? message.bind(messages) : message
  },
})

/** The locale whose texts a tag gets: "en_GB" its own, "es_MX" those of "es". Undefined if there are none for its language. */
export const localeFor = (tag: string) => {
  const [language = '', region] = tag.split('_')
  let locale: Intl.Locale
  try {
    locale = new Intl.Locale(region ? `${language}-${region}` : language)
  } catch {
    return undefined
  }
  const exact = `${locale.language}_${locale.region}`
  if (regionalLocales.has(exact)) return exact
  return `./gen/${locale.language}.ts` in files ? locale.language : undefined
}

export const loadL = async (tag: string): Promise<L> => {
  const name = localeFor(tag)
  const load = name && files[`./gen/${name}.ts`]
  if (!load) throw new Error(`There are no texts for the locale "${tag}".`)
  const cached = loaded.get(name)
  if (cached) return cached
  const [Messages] = Object.values(await load())
  if (!Messages) throw new Error(`The texts of "${name}" are empty.`)
  const messages = new Messages()
  loaded.set(name, messages)
  return messages
}

export const setTr = (messages: L) => current.set(messages)
