/** The texts of the node's own pages, in the language that a browser asks for. */
import { localeOfTag } from '../../src/platform/language_tag'
import { texts } from './gen/texts'

type Locale = keyof typeof texts

const isLocale = (name: string | undefined): name is Locale => name !== undefined && Object.hasOwn(texts, name)

/** More than anybody has set, because a header may contain thousands. */
const mostLanguages = 20

/** Picks the language by a header such as "de-CH, fr;q=0.8, en;q=0.7"; English if there is none of these. */
export const pageLanguage = (acceptLanguage = '') => {
  const wanted = acceptLanguage
    .split(',', mostLanguages)
    .map((entry) => {
      const [tag = '', weight = ''] = entry.split(';')
      return { locale: localeOfTag(tag.trim()), weight: Number(/q=([\d.]+)/.exec(weight)?.[1] ?? 1) }
    })
    .sort((one, other) => other.weight - one.weight)
    .flatMap(({ locale }) => [locale, locale?.split('_')[0]])
  const locale = wanted.find(isLocale) ?? 'en'
  return { lang: locale.replace('_', '-'), texts: texts[locale] }
}
