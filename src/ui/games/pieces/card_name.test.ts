/*
 * Checks the spoken names of cards, including jokers, pictures and unreadable codes, and the
 * grouping of digits in chip amounts.
 */
import { expect, test } from 'vitest'
import { tr } from '../../../l10n/locales'
import { cardName, parseCardCode } from './card_name'
import { formatChips } from './chip_amount'

test('cards are named by their rank and suit; hidden ones are called face-down', () => {
  // "10S" has one character too many for a rank and a suit, so it counts as face-down. Pictures
  // are numbered from 0 in the code but from 1 in the name.
  const names = {
    'card:TS': 'Ten of spades',
    'card:7H': '7 of hearts',
    'card:JC': 'Jack of clubs',
    'card:JK': 'Joker',
    'card:back': 'Face-down card',
    'card:10S': 'Face-down card',
    'piece:events#2': 'Card 3',
    'asset:7/4/3/11': 'Card 12',
  }
  for (const [code, name] of Object.entries(names)) expect(cardName(tr, code)).toBe(name)
  expect(cardName(tr, undefined)).toBe('Face-down card')
  // Without its special case, the joker would be read as a jack of suit "K".
  expect(parseCardCode('card:JK')).toBeUndefined()
})

test('narrow spaces separate the thousands', () => {
  expect([0, 999, 1000, -999, -1234567].map(formatChips)).toEqual([
    '0',
    '999',
    '1\u202f000',
    '-999',
    '-1\u202f234\u202f567',
  ])
})
