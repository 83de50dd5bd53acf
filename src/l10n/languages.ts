/** The languages that can be chosen, in the order in which they are listed, each with its own name and a flag. */
import { localeOfTag } from '../platform/language_tag'
import type { L } from './gen/l'

type Color = string

/**
 * How a flag is drawn with simple shapes. `primary` is the background, or the triangle; `secondary` is the shape on it. A
 * `tertiary` colour is that of a thinner cross in the cross, of the dot's lower half, or of the disc in the diamond.
 */
export type FlagSpec =
  | { kind: 'rows' | 'columns'; stripes: readonly Color[]; emblem?: Color; chequer?: true }
  | { kind: 'cross'; primary: Color; secondary: Color; tertiary?: Color }
  | { kind: 'dot'; primary: Color; secondary: Color; tertiary?: Color; dotAtHoist?: true }
  | { kind: 'diamond'; primary: Color; secondary: Color; tertiary: Color }
  | { kind: 'triangle'; stripes: readonly [Color, Color]; primary: Color }
  | { kind: 'canton'; primary: Color; secondary: Color }
  | { kind: 'uk' | 'us' }

export interface Language {
  /** A language code, or one with a region, such as "es_419". */
  readonly code: string
  readonly name: string
  readonly flag: FlagSpec
  /** The key of the text that names it in the current language: "Danish" for Dansk. */
  readonly translatedName: { [K in keyof L]: K extends `languageName${string}` ? K : never }[keyof L]
}

export const flagColors = {
  red: '#e8414b',
  white: '#f4f5f7',
  blue: '#3e5ec0',
  yellow: '#f6cb45',
  green: '#3fa34d',
  black: '#2a2a2a',
  darkGreen: '#2e7d4f',
  brown: '#8b5a2b',
  lightBlue: '#3b7ddd',
  saffron: '#f39a3d',
  navy: '#2b4fa8',
} as const

const { red, white, blue, yellow, green, black, darkGreen, brown, lightBlue, saffron, navy } = flagColors

const rows = (...stripes: Color[]): FlagSpec => ({ kind: 'rows', stripes })
const columns = (...stripes: Color[]): FlagSpec => ({ kind: 'columns', stripes })
const cross = (primary: Color, secondary: Color, tertiary?: Color): FlagSpec => ({
  kind: 'cross',
  primary,
  secondary,
  tertiary,
})
const dot = (primary: Color, secondary: Color, tertiary?: Color): FlagSpec => ({
  kind: 'dot',
  primary,
  secondary,
  tertiary,
})

const language = (
  code: string,
  name: string,
  translatedName: Language['translatedName'],
  flag: FlagSpec,
): Language => ({
  code,
  name,
  translatedName,
  flag,
})

export const languages: readonly Language[] = [
  language('da', 'Dansk', 'languageNameDanish', cross(red, white)),
  language('de', 'Deutsch', 'languageNameGerman', rows(black, red, yellow)),
  language('en_GB', 'English, UK', 'languageNameEnglishUk', { kind: 'uk' }),
  language('en', 'English, US', 'languageNameEnglishUs', { kind: 'us' }),
  language('es', 'Español', 'languageNameSpanish', rows(red, yellow, yellow, red)),
  language('es_419', 'Español, LATAM', 'languageNameSpanishLatam', {
    kind: 'columns',
    stripes: [darkGreen, white, red],
    emblem: brown,
  }),
  language('fr', 'Français', 'languageNameFrench', columns(blue, white, red)),
  language('hr', 'Hrvatski', 'languageNameCroatian', { kind: 'rows', stripes: [red, white, blue], chequer: true }),
  language('it', 'Italiano', 'languageNameItalian', columns(green, white, red)),
  language('lt', 'Lietuviškai', 'languageNameLithuanian', rows(yellow, green, red)),
  language('hu', 'Magyar', 'languageNameHungarian', rows(red, white, green)),
  language('nl', 'Nederlands', 'languageNameDutch', rows(red, white, blue)),
  language('nb', 'Norsk', 'languageNameNorwegian', cross(red, white, blue)),
  language('pl', 'Polski', 'languageNamePolish', rows(white, red)),
  language('pt_BR', 'Português do Brasil', 'languageNamePortugueseBrazil', {
    kind: 'diamond',
    primary: green,
    secondary: yellow,
    tertiary: blue,
  }),
  language('ro', 'Română', 'languageNameRomanian', columns(blue, yellow, red)),
  language('fi', 'Suomi', 'languageNameFinnish', cross(white, blue)),
  language('sv', 'Svenska', 'languageNameSwedish', cross(blue, yellow)),
  language('vi', 'Tiếng Việt', 'languageNameVietnamese', dot(red, yellow)),
  language('tr', 'Türkçe', 'languageNameTurkish', dot(red, white)),
  language('cs', 'Čeština', 'languageNameCzech', { kind: 'triangle', stripes: [white, red], primary: blue }),
  language('el', 'Ελληνικά', 'languageNameGreek', rows(blue, white, blue, white, blue, white, blue, white, blue)),
  language('bg', 'български', 'languageNameBulgarian', rows(white, green, red)),
  language('ru', 'Русский', 'languageNameRussian', rows(white, blue, red)),
  language('uk', 'Українська', 'languageNameUkrainian', rows(lightBlue, yellow)),
  language('hi', 'हिंदी', 'languageNameHindi', { kind: 'rows', stripes: [saffron, white, green], emblem: navy }),
  language('th', 'ไทย', 'languageNameThai', rows(red, white, blue, blue, white, red)),
  language('zh', '中文', 'languageNameChineseChina', {
    kind: 'dot',
    primary: red,
    secondary: yellow,
    dotAtHoist: true,
  }),
  language('ja', '日本語', 'languageNameJapanese', dot(white, red)),
  language('zh_TW', '繁體中文', 'languageNameChineseTaiwan', { kind: 'canton', primary: red, secondary: blue }),
  language('ko', '한국어', 'languageNameKorean', dot(white, red, blue)),
]

export const languageByCode = (code: string | undefined) => languages.find((language) => language.code === code)

/** The language for the system's preferred locale, or English if there is none. */
export const systemLanguage = ([preferred = '']: readonly string[]): Language => {
  const found = languageByCode(localeOfTag(preferred)) ?? languageByCode('en')
  if (!found) throw new Error('English is missing from the languages.')
  return found
}
