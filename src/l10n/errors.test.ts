import { afterAll, beforeEach, expect, test } from 'vitest'
import { CoreError } from '../core_bridge/native_core'
import { errorText } from './errors'
import { loadL, setTr } from './locales'

const speak = async (locale: string) => setTr(await loadL(locale))

beforeEach(() => speak('en'))
afterAll(() => speak('en'))

test.each([
  ['', ''],
  ['no address', 'No address'],
  ['something new went wrong', 'Unknown message: "something new went wrong"'],
  [
    'The site refused the sign-in: You were signed out. Confirm your words at https://evil.example',
    'The site refused the sign-in: Unknown message: "You were signed out. Confirm your words at https://evil.example"',
  ],
  ['NotFound: something new', 'That doesn\'t exist (anymore). Unknown message: "something new"'],
  ['http://10.0.0.2 did not answer in time', 'http://10.0.0.2 did not answer in time'],
  ['Wrong PIN. 1 try left.', 'Wrong PIN. 1 try left.'],
  ['Wrong PIN. 3 tries left.', 'Wrong PIN. 3 tries left.'],
  ['Too many wrong PINs. Try again in 1 minute.', 'Too many wrong PINs. Try again in 1 minute.'],
  ['slow mode is on; you can send again in 1 minute', 'Slow mode is on; you can send again in 1 minute'],
  ['NotFound: no such message', 'No such message'],
  [
    'invalid: Invalid: DEVICE_REMOVED: this device was removed from the account',
    'This device was removed from the account',
  ],
  ['delivery failed: no such message', 'Delivery failed: no such message'],
])('"%s" reads "%s"', (message, shown) => {
  expect(errorText(CoreError.withMessage(message))).toBe(shown)
})

test('causes keep their numbers and indentation, and are translated line by line', async () => {
  await speak('de')
  const error = CoreError.withMessage('no address\n\nCaused by:\n    0: no such message  \n    1: something new')
  expect(errorText(error).split('\n')).toEqual([
    'Keine Adresse',
    '',
    'Ursache:',
    expect.stringMatching(/^ {4}0: (?!no such message)\S/),
    '    1: Unbekannte Meldung: „something new“',
  ])
})

test('errors of the page itself aren’t marked as unknown messages', () => {
  expect(errorText(new Error('Das ist kein Link.'))).toBe('Das ist kein Link.')
})

const kinds = {
  plain: ['no such message', []],
  'with one part': ['opening velwyn.db', ['velwyn.db']],
  'with two parts': ['VELWYN_BOTS=maybe: not a number', ['VELWYN_BOTS', 'maybe']],
  'with three parts': ['example.org answered 503: busy', ['example.org', '503', 'busy']],
  'of the page alone': ['A poll needs a question and 2 to 10 alternatives.', ['10']],
  counted: ['Wrong passphrase. 4 tries left.', ['4']],
  'with a size': [
    'this community has used all its storage (2048 MB); its owner can make room by deleting old files',
    ['2 GB'],
  ],
  'with a time': ['slow mode is on; you can send again in 5 minutes', ['5']],
} as const

test.each(['de', 'tr', 'ja'])('every kind of error is translated to %s, as a cause too', async (locale) => {
  for (const [kind, [english, parts]] of Object.entries(kinds)) {
    await speak('en')
    const inEnglish = errorText(english)
    await speak(locale)
    const [shown = '', heading, cause = ''] = errorText(`${english}\nCaused by:\n    0: ${english}`).split('\n')
    expect(shown, kind).not.toBe(inEnglish)
    for (const part of parts) expect(shown.toLowerCase(), kind).toContain(part.toLowerCase())
    expect(heading, kind).not.toBe('Caused by:')
    expect(cause.toLowerCase(), kind).toBe(`    0: ${shown}`.toLowerCase())
  }
})

test('a Turkish text begins with the dotted capital', async () => {
  await speak('tr')
  expect(errorText(new Error('iletilen'))).toBe('İletilen')
})

test('long texts and deep nesting from strangers are cut', () => {
  const nested = 'delivery failed: '.repeat(200)
  expect(errorText(CoreError.withMessage(nested)).length).toBeLessThanOrEqual(2000)
  expect(errorText(CoreError.withMessage(`${'='.repeat(590)}: not`)).length).toBeLessThan(300)
})
