import { expect, test } from 'vitest'
import { parseWebLoginLink } from './web_login_link'

test.each([
  ['velwyn://web-login?site=x&code=abcd-1234', { site: 'x', base: '', code: 'abcd-1234' }],
  [
    ' VELWYN://Web-Login:80/?site=a+b&base=%2Ffeedback&code=%20ABCD1234%20',
    { site: 'a b', base: '/feedback', code: 'ABCD1234' },
  ],
  ['velwyn://web-login?site=x&code=abcd12345', undefined],
  ['velwyn://web-login?site=x&code=ab-cd1234', undefined],
  ['velwyn://web-login?code=abcd1234', undefined],
  ['velwyn://join?site=x&code=abcd1234', undefined],
  ['https://web-login?site=x&code=abcd1234', undefined],
  ['no link', undefined],
])('%s', (text, link) => {
  expect(parseWebLoginLink(text)).toEqual(link)
})
