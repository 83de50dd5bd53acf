/** Serves writing and deleting of messages, and the keys of channels. */
import * as core from '../../../src/core_bridge/core'
import { reaction } from '../../model/rows'
import { dayMs } from '../../model/times'
import { anybody, whoSeesChannel } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { findKeys, newestBefore, offerKey, passKeysOn, takeBack, write } from '../../protocol/node_operations'
import { mostReactions } from './model'
import { passOn } from './passing_on'
import { whoMayDelete, withdraw, writings } from './writing'

/** A reaction that was taken back leaves an empty row, which everybody gets who reads the message. */
const takenBackADay = 1000

export const serveMessages = (node: HomeNode) => {
  const { rows } = node
  const messages = writings(node)

  // a message that is sent twice is recognised by its id, so its answer needn't be stored
  node.serve(write, async (writing, connection, who) => {
    const taken = await node.changes.make(() => messages.put(writing, who), { who })
    return { taken, answer: node.flush(connection) }
  })
  node.remove(takeBack, whoSeesChannel, ({ ids }, { scope }, { accountId }) => {
    demand(ids.length <= mostReactions, 'too large')
    node.rates.demand(`${accountId} takes back`, takenBackADay, dayMs, "you're reacting too fast", ids.length)
    for (const id of ids) if (rows.read(scope, reaction, id)?.authorId === accountId) rows.remove(scope, reaction, id)
  })
  node.change(offerKey, whoSeesChannel, ({ key }, seen, who) => messages.offerKey(seen, key, who))
  node.answer(findKeys, whoSeesChannel, (_args, seen, who) => messages.findKeys(seen, who))
  node.change(passKeysOn, anybody, (passed, who) => passOn(node, passed, who))
  node.answer(newestBefore, whoSeesChannel, ({ before }, { scope }) => {
    for (const { born } of rows.births(scope, 0, before)) return born
    return 0
  })
  // the message is emptied, not removed
  node.remove(core.deleteMessage, whoMayDelete, (_args, seen) => withdraw(node, seen))
}
