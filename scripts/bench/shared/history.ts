/** Adds many messages to a community's channels by writing the node's rows directly, as if somebody had sent them. */
import { channelScope } from '../../../core/model/kind'
import { Content, channel, message, textContent } from '../../../core/model/rows'
import { emptyOf, encode } from '../../../src/core_bridge/wire'
import type { TestNode } from '../../../tests/core_people'
import { Stranger } from '../../../tests/stranger'
import { printStep } from './measure'

const usualText = 'A message of usual length, as people write them.'
const signedAtOnce = 5000

export const writeMany = async (
  node: TestNode,
  joinAddress: string,
  count: number,
  textOf = (_: number) => usualText,
) => {
  printStep(`writing ${count.toLocaleString('en')} messages`)
  const writer = await Stranger.create(node.address)
  await writer.join(joinAddress)
  await writer.resync()
  const channels = [...writer.copy.communities.values()].flatMap((community) =>
    [...community.all(channel).keys()].map((channelId) => ({ communityId: community.id, channelId })),
  )
  const write = (i: number) => {
    const target = channels[i % channels.length]
    if (!target) throw new Error('no channel to write in')
    return writer.seal(target, encode(Content, textContent(textOf(i))))
  }
  // sends one message in the usual way, since the members of an encrypted channel get its new key with it
  await writer.write(await write(0))
  const writings: Awaited<ReturnType<typeof write>>[] = []
  while (writings.length < count) {
    const batch = Array.from({ length: Math.min(signedAtOnce, count - writings.length) }, (_, i) =>
      write(writings.length + i),
    )
    writings.push(...(await Promise.all(batch)))
  }
  const { accountId: authorId, deviceId: device } = writer.device
  await node.alter((rows) => {
    for (const { communityId, channelId, id, keys, ...sealed } of writings) {
      const row = { ...emptyOf(message.codec), ...sealed, keys, authorId, device, sentAt: Date.now() }
      const sealedWith = keys.join(' ') || undefined // messages of open channels have no keys
      rows.put(channelScope(communityId, channelId), message, id, row, { sealedWith })
    }
  })
}
