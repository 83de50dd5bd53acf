/*
 * Checks that `BotMemory` keeps only the short value it is given, not the long text from which
 * that was cut.
 */
import { expect, test } from 'vitest'
import { heldBytes } from '../../../tests/held_bytes'
import type { HomeNode } from '../../node/home_node'
import { BotMemory } from './bot_memory'
import { filledValue } from './language/placeholders'
import type { BotWorld } from './language/world'

test('what a bot remembers of long messages takes only as much memory as it remembers', () => {
  // `rows.list` is enough of a node here, since only the constructor and `save` use it.
  const memory = new BotMemory({ rows: { list: () => [] } } as unknown as HomeNode, 'bot')
  const event = { kind: 'message' as const, memberId: 'ben', channelId: '', messageId: '', text: 'word '.repeat(800) }
  const before = heldBytes()
  for (let i = 0; i < 5000; i++) {
    memory.set('member', 'ben', `key${i}`, filledValue(`${i} {args}`, event, {} as BotWorld))
  }
  // The message has 4000 characters, so 5000 whole copies would hold about 20 million.
  expect(heldBytes() - before).toBeLessThan(8_000_000)
  expect(memory.value('member', 'ben', 'key7')).toMatch(/^7 word word/)
})
