/*
 * Sends a burst of signals to a fake node that checks the size of each request, then checks that
 * every sender gets its own answer.
 */
import { expect, test } from 'vitest'
import { encode } from '../../src/core_bridge/wire'
import { passSignals } from '../protocol/node_operations'
import { areYouThere } from '../protocol/signals'
import type { NodeClient } from './node_client'
import { Signals } from './signals'

test.each([
  ['many', 1000, 10],
  ['large', 50, 60_000],
])(
  '%s signals of the same moment go in several messages, because a node would refuse them together',
  async (_what, count, length) => {
    const signals = new Signals()
    const node = {
      call: async (_operation: unknown, args: Parameters<typeof passSignals.args.write>[1]) => {
        // The 1000 short signals thus need at least two requests.
        expect(args.signals.length).toBeLessThanOrEqual(500)
        // 50 questions of 60,000 characters come to about 3 MB, so they need at least three.
        expect(encode(passSignals.args, args).length).toBeLessThan(1024 ** 2)
        // Answering with the recipient's number shows whether answers stay matched to their
        // signals across requests.
        return args.signals.map(({ to }) => Number(to))
      },
    } as unknown as NodeClient
    const question = 'x'.repeat(length)
    // Nothing is awaited between the sends, so all of them join one batch before it is flushed.
    const reached = Array.from({ length: count }, (_, i) =>
      signals.send(node, areYouThere, 'a/b', { question }, String(i)),
    )
    expect(await Promise.all(reached)).toEqual(reached.map((_, i) => i))
    signals.dispose()
  },
)
