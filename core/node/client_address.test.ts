import type { IncomingMessage } from 'node:http'
import { expect, test } from 'vitest'
import { clientAddress } from './client_address'

test.each([
  ['203.0.113.9', undefined, '203.0.113.9'],
  ['203.0.113.9', '198.51.100.7', '203.0.113.9'],
  ['::ffff:127.0.0.1', '192.0.2.1, 198.51.100.7', '198.51.100.7'],
  ['2001:db8:1:2:3:4:5:6', undefined, '2001:db8:1'],
  ['127.0.0.1', '2001:db8:1:2::7', '2001:db8:1'],
  ['2001:db8::7', undefined, '2001:db8:0'],
])('who comes from %s, named %s, counts as %s', (remoteAddress, named, origin) => {
  const request = { socket: { remoteAddress }, headers: { 'x-forwarded-for': named } }
  expect(clientAddress(request as unknown as IncomingMessage)).toBe(origin)
})
