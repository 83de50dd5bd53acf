/*
 * Checks which address `findLink` picks from a text, without the marks around it.
 */
import { expect, test } from 'vitest'
import { findLink } from './link_preview'

// Brackets that pair up stay, a surplus one goes. Links in spoilers or code are passed over.
test.each([
  ['see https://example.org/a_(b)', 'https://example.org/a_(b)'],
  ['(see https://example.org/a)', 'https://example.org/a'],
  ['**https://example.org/a**, please', 'https://example.org/a'],
  ['https://example.org/a[1]].', 'https://example.org/a[1]'],
  ['||https://example.org/hidden|| https://example.org/shown', 'https://example.org/shown'],
  ['`https://example.org/code`', undefined],
])('the link of %s', (text, address) => expect(findLink(text)).toBe(address))
