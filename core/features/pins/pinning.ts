/** Pins and unpins messages, for people and for bots. */
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { pin } from './model'

const mostPins = 50

export const pinMessage = ({ rows }: HomeNode, scope: string, messageId: string, born: number, by: string) => {
  // Counted before the new row is added: with 49 pins one more fits, with 50 the call fails and
  // nothing is stored.
  const count = rows.list(scope, pin).length
  demand(count < mostPins, 'A channel can have at most 50 pinned messages. Unpin one first.')
  rows.put(scope, pin, messageId, { by, at: Date.now(), born })
}

/**
 * Needs no count, so unpinning also works in a full channel.
 */
export const unpin = ({ rows }: HomeNode, scope: string, messageId: string) => rows.remove(scope, pin, messageId)
