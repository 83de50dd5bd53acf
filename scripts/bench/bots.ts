/** How much slower a node takes messages if ten bots search each of them for words. */
import { Content, textContent } from '../../core/model/rows'
import { write } from '../../core/protocol/node_operations'
import * as core from '../../src/core_bridge/core'
import { encode } from '../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../tests/core_people'
import { Stranger } from '../../tests/stranger'
import { atLeast, measure } from './shared/measure'

const messages = 2000
const sentAtOnce = 50

const rules = `name "Filter"
about ""
when a message is posted
  if the text contains "casino" or the text matches "*free*money*" or the text has a link
    delete the message`

const node = await TestNode.start()
const [anna] = await Person.gather(node, 'Anna')

/** How many messages a millisecond the node takes in a channel with that many bots. */
const messagesPerMs = async (bots: number) => {
  const room = await Room.create(anna, { encrypted: false })
  const { communityId } = room
  for (let i = 0; i < bots; i++) {
    const botId = await anna.ask(core.createNodeBot, { communityId, rules })
    await anna.ask(core.saveBot, { communityId, botId, rules, running: true })
  }
  const writer = await Stranger.create(node.address)
  await writer.join(await anna.ask(core.createInvite, { communityId, validDays: 1 }))
  await writer.resync()
  const content = encode(Content, textContent('A message of usual length, as people write them.'))
  const writings = await Promise.all(Array.from({ length: messages }, () => writer.seal(room, content)))
  const start = performance.now()
  for (let i = 0; i < messages; i += sentAtOnce) {
    await Promise.all(
      writings.slice(i, i + sentAtOnce).map((writing) => writer.links.call(node.address, write, writing)),
    )
  }
  return messages / (performance.now() - start)
}

await measure('messages a second with ten bots, against none', atLeast(0.7), async () => {
  await messagesPerMs(0) // the first run is slower than all others
  const none = await messagesPerMs(0)
  return (await messagesPerMs(10)) / none
})
await node.end()
