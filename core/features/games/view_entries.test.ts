/*
 * Fills the map past its character limit and checks that repeated, deleted and shortened entries
 * keep its count right.
 */
import { expect, test } from 'vitest'
import { ReceivedEntries } from './view_entries'

test('the entries of a table are limited in size, and deleted ones make room', () => {
  const heard = new ReceivedEntries()
  const large = 'x'.repeat(100_000)
  const fill = () => {
    for (let at = 0; at < 100; at++) heard.set(`object ${at}`, large)
    return heard.size
  }
  const most = fill()
  // 20 fit: each takes about 100,008 of 2,097,152 characters.
  expect(most).toBeLessThan(30)
  expect(fill()).toBe(most)
  heard.delete('object 0')
  heard.set('object 1', '')
  expect(fill()).toBe(most)
  heard.clear()
  expect(fill()).toBe(most)
})
