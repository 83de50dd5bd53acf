import { expect, test } from 'vitest'
import { languages, systemLanguage } from './languages'
import { localeFor } from './locales'

test.each([
  ['nn-NO', 'nb'],
  ['zh-Hant-HK', 'zh_TW'],
  ['zh-HK', 'zh_TW'],
  ['zh-CN', 'zh'],
  ['pt-PT', 'pt_BR'],
  ['es-US', 'es_419'],
  ['es', 'es'],
  ['es-ES', 'es'],
  ['en-AU', 'en_GB'],
  ['en-IN', 'en'],
  ['mo', 'ro'],
  ['he-IL', 'en'],
  ['not a locale', 'en'],
  [undefined, 'en'],
])('a system that speaks %s gets %s', (locale, code) => {
  expect(systemLanguage(locale === undefined ? [] : [locale]).code).toBe(code)
})

test.each([
  ['en_US', 'en'],
  ['en_IE', 'en'],
  ['es_MX', 'es'],
  ['zh_HK', 'zh'],
  ['zh_TW_x', 'zh_TW'],
  ['mo', 'ro'],
  ['iw', undefined],
  ['no', undefined],
  ['', undefined],
])('the texts for %s are those of %s', (tag, locale) => {
  expect(localeFor(tag)).toBe(locale)
})

test('every language that can be chosen has texts', () => {
  expect(languages.filter(({ code }) => localeFor(code) !== code)).toEqual([])
})
