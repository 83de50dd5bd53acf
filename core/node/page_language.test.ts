/*
 * Runs headers through `pageLanguage` and checks both the language and its texts.
 */
import { expect, test } from 'vitest'
import { pageLanguage } from './page_language'

// `constructor` is inherited by every plain object, so only an own-key check lets it fall through
// to English.
test.each([
  [undefined, 'en'],
  ['de-CH, fr;q=0.8, en;q=0.7', 'de'],
  ['en;q=0.5, ja', 'ja'],
  ['he-IL, pt-PT;q=0.9', 'pt'],
  ['zh-HK', 'zh-TW'],
  ['es-MX', 'es-419'],
  ['*, constructor;q=0.9', 'en'],
])('a browser that asks for "%s" reads %s', (header, lang) => {
  const found = pageLanguage(header)
  expect(found.lang).toBe(lang)
  expect(found.texts.joinPageTitleCommunity('Chess & Tea')).toContain('Chess & Tea')
})
