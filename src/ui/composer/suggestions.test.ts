import { expect, test } from 'vitest'
import { EmojiItemView } from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { emojiQueryAt, emojiSuggestions } from './suggestions'

test.each([
  ['hello :wa', { query: 'wa', start: 6 }],
  [':w', undefined],
  ['hello:wa', undefined],
  [':wave:', undefined],
])('the emoji query at the end of %j is %j', (text, query) => {
  expect(emojiQueryAt({ text, cursor: text.length })).toEqual(query)
})

test('emoji whose name begins with the query come first', () => {
  const emoji = ['Average', 'avocado', 'brave', 'tulip'].map((name) => make(EmojiItemView, { name }))
  expect(emojiSuggestions('AV', emoji).map(({ name }) => name)).toEqual(['Average', 'avocado', 'brave'])
})
