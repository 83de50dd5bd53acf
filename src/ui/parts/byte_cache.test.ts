/*
 * Takes one small cache through several puts and checks after each stage which keys are left.
 */
import { expect, test } from 'vitest'
import { ByteCache } from './byte_cache'

/**
 * Uses `peek`, because `get` would make each checked entry the newest and change what is dropped
 * next.
 */
const keysIn = (cache: ByteCache) => ['a', 'b', 'c'].filter((key) => cache.peek(key))

test('the entry that was not used for the longest time is dropped first, and the newest always stays', () => {
  const cache = new ByteCache({ maxBytes: 100, maxEntries: 2 })
  cache.put('a', new Uint8Array(10))
  cache.put('b', new Uint8Array(10))
  cache.get('a')
  cache.put('c', new Uint8Array(10))
  expect(keysIn(cache)).toEqual(['a', 'c'])
  cache.put('a', new Uint8Array(500))
  expect(keysIn(cache)).toEqual(['a'])
  cache.put('a', new Uint8Array(60))
  // 60 + 40 is exactly `maxBytes`, which still fits, so nothing is dropped.
  cache.put('b', new Uint8Array(40))
  expect(keysIn(cache)).toEqual(['a', 'b'])
})
