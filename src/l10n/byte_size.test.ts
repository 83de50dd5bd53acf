import { expect, test } from 'vitest'
import { formatByteSize } from './byte_size'
import { loadL } from './locales'

test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1536, '1.5 KB'],
  [102_400, '100 KB'],
  [1_048_575, '1024 KB'],
  [1_048_576, '1 MB'],
  [5_000_000_000, '4.7 GB'],
])('%i bytes are %s', async (bytes, text) => {
  expect(formatByteSize(await loadL('en'), bytes)).toBe(text)
})

test('the decimal is written as the language does', async () => {
  expect(formatByteSize(await loadL('de'), 1536)).toBe('1,5 KB')
})
