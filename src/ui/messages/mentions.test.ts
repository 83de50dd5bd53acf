/*
 * Checks the way between stored texts, which hold tokens with ids, and written ones, which hold
 * names. A `MentionIds` map connects the two: `decodeMentions` and `insertMention` fill it,
 * `namedMembers` builds one from typed names, and `encodeMentions` reads it. The tests of
 * suggestions cover finding the query before the cursor and ordering the people offered for it.
 */
import { expect, test } from 'vitest'
import { insertMention, mentionQueryAt, mentionSuggestions } from '../composer/suggestions'
import { decodeMentions, encodeMentions, type MentionIds, namedMembers } from './mentions'

/**
 * `mentionToken` accepts only ids of 20 to 64 characters, so a short name such as "a1" is padded
 * to 26.
 */
const idOf = (name: string) => name.toLowerCase().padEnd(26, '0')
const tokenOf = (name: string) => `<@${idOf(name)}>`

test.each([
  ['@Anna and @Ann, @Annex!', `${tokenOf('Anna')} and ${tokenOf('Ann')}, ${tokenOf('Ann')}ex!`],
  ['@everyone! mail@everyone <@everyone @everyones', '<@everyone>! mail@everyone <@everyone @everyones'],
  ['`@Ann` https://a.example/@Ann @Ann', `\`@Ann\` https://a.example/@Ann ${tokenOf('Ann')}`],
  ['@C. (x) @Cat', `${tokenOf('C. (x)')} @Cat`],
])('%j is sent as %j', (written, sent) => {
  const people = new Map(['Ann', 'Anna', 'C. (x)'].map((name) => [name, idOf(name)]))
  expect(encodeMentions(written, people, true)).toBe(sent)
})

// Unlike in `encodeMentions`, the name must stand as a word of its own here, in the same case. Bo
// is left out because two members have that name.
test.each([
  ['@Ann, hello', 'Ann'],
  ['hello @C. (x)!', 'C. (x)'],
  ['mail@Ann or @Annex, @ann', ''],
  ['@Bo is one of two', ''],
  ['@Me', ''],
])('%j mentions "%s", though no suggestion was chosen', (text, names) => {
  // The index keeps the ids of the two Bos apart.
  const members = ['Ann', 'C. (x)', 'Bo', 'Bo', 'Me'].map((name, i) => ({
    userId: `${name}${i}`,
    name,
    isSelf: name === 'Me',
  }))
  expect([...namedMembers(text, members).keys()].join()).toBe(names)
})

// With no labels and no permission there is no pattern to search for, and the text is returned as
// it is.
test('@everyone stays text for those who may not call everyone', () => {
  expect(encodeMentions('@everyone', new Map(), false)).toBe('@everyone')
})

test('a text that is edited shows names, and still mentions the same people, even two with the same name', () => {
  // `gone` is missing from `mentions`, so its whole id serves as the label and still leads back to
  // the same token.
  const [first, second, gone] = [idOf('a1'), idOf('a2'), idOf('gone')]
  const stored = `<@${first}> <@${second}> <@${gone}> <@everyone>`
  const mentions = [first, second].map((userId) => ({ userId, name: 'Ann' }))
  const mentionIds: MentionIds = new Map()
  const shown = decodeMentions(stored, mentions, mentionIds)
  // The second Ann's label ends in an invisible character, removed here only to compare what
  // people see.
  expect(shown.replaceAll('\u200b', '')).toBe(`@Ann @Ann @${gone} @everyone`)
  expect(encodeMentions(shown, mentionIds, true)).toBe(stored)
  // A mention belongs to its label and not to its position, so it survives moving the words.
  const swapped = shown.split(' ').reverse().join(' ')
  expect(encodeMentions(swapped, mentionIds, true)).toBe(stored.split(' ').reverse().join(' '))
})

// `start` is the index of the "@", not of the first letter after it.
test.each([
  ['@', { query: '', start: 0 }],
  ['hi @An', { query: 'An', start: 3 }],
  ['a@b', undefined],
  [`@${'x'.repeat(33)}`, undefined],
])('the query at the end of %j is %j', (text, query) => {
  expect(mentionQueryAt({ text, cursor: text.length })).toEqual(query)
})

test('everyone comes first, then names that begin with the query, and nobody mentions themselves', () => {
  const members = ['Joanna', 'Ann', 'Me an', 'Bo', 'ANTON'].map((name) => ({
    userId: idOf(name),
    name,
    isSelf: name.startsWith('Me'),
  }))
  const labels = (query: string, everyoneAllowed = false) =>
    mentionSuggestions(query, members, everyoneAllowed).map(({ label }) => label)
  // Case doesn't matter, and Joanna comes last because "an" is inside her name. Within each group
  // the order of the members is kept.
  expect(labels('an')).toEqual(['Ann', 'ANTON', 'Joanna'])
  expect(labels('', true)).toEqual(['everyone', 'Joanna', 'Ann', 'Bo', 'ANTON'])
})

test('a chosen name replaces what was typed, and mentions that person', () => {
  const mentionIds: MentionIds = new Map()
  const typed = insertMention({ text: 'hi @an, you', cursor: 6 }, 3, { userId: idOf('Ann'), label: 'Ann' }, mentionIds)
  expect(typed).toEqual({ text: 'hi @Ann , you', cursor: 8 })
  expect(encodeMentions(typed.text, mentionIds, false)).toBe(`hi ${tokenOf('Ann')} , you`)
})
