/*
 * Opens twice as many boxes as fit from one `from`, and checks whose survive.
 */
import { expect, test } from 'vitest'
import { LinkBoxes } from './link_boxes'

test('one person with many accounts can’t prevent others from linking devices', () => {
  const boxes = new LinkBoxes()
  const open = (from: string, accountId: string) => boxes.open(`${accountId}’s box`, { from, accountId, deviceId: '' })
  open('home', 'anna')
  // Each account is new, so only the limit of 1000 closes boxes here, not the one-box-per-account
  // rule.
  for (let i = 0; i < 2000; i++) open('elsewhere', `eve ${i}`)
  open('home', 'ben')
  const answerIn = (accountId: string) => () => boxes.welcome(`${accountId}’s box`, accountId, new Uint8Array())
  // This error proves that the box still exists, since `welcome` looks it up first.
  for (const accountId of ['anna', 'ben', 'eve 1999']) expect(answerIn(accountId)).toThrow('no device is waiting')
  expect(answerIn('eve 0')).toThrow('no such code, or it expired')
})
