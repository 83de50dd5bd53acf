/*
 * Fills a cache past its fixed icon limit and checks what remains counted.
 */
import { expect, test } from 'vitest'
import { FileCache } from './file_cache'
import { Store } from './store'

const mebibyte = 1024 ** 2

test('nobody fills the disks of others by changing their portrait again and again', async () => {
  const cache = new FileCache(new Store(async () => [] as never))
  const portrait = new Uint8Array(mebibyte)
  // The ids differ because a repeated one would replace its entry, never exceeding 1 MiB.
  for (let i = 0; i < 110; i++) await cache.put('icon', `${i}`, portrait)
  expect((await cache.sizes()).icon).toBe(100 * mebibyte)
})
