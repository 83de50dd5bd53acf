/** Large places against small ones: coming back to much that was written, starting with much unread, keys for thousands. */
import { openChannelId } from '../../core/model/ids'
import { channelScope } from '../../core/model/kind'
import { Content, channel, message, textContent } from '../../core/model/rows'
import * as core from '../../src/core_bridge/core'
import { encode } from '../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../tests/core_people'
import { Stranger } from '../../tests/stranger'
import { bring, crowdOf } from './shared/crowd'
import { measure, median, timed } from './shared/measure'

const node = await TestNode.start()

const channels = 300
const content = encode(Content, textContent('A message of usual length, as people write them.'))

/** Somebody who was away while so many messages were written into many channels. */
const awayDuring = async (count: number) => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna, { encrypted: false })
  const { communityId } = room
  await node.alter((rows) => {
    const known = rows.read(channelScope(communityId, room.channelId), channel, room.channelId)
    for (let i = 1; known && i < channels; i++) {
      const id = openChannelId()
      rows.put(channelScope(communityId, id), channel, id, { ...known, name: `channel ${i}`, position: i })
    }
  })
  await room.bring(anna, ben)
  const writer = await Stranger.to(node.address)
  await writer.join(await anna.ask(core.createInvite, { communityId, validDays: 1 }))
  await writer.look()
  await ben.ask(core.sync)
  ben.close()
  anna.close()
  const places = [...(writer.copy.communities.get(communityId)?.all(channel).keys() ?? [])]
  const { accountId: authorId, deviceId: device } = writer.device
  for (let written = 0; written < count; written += 20_000) {
    const writings = await Promise.all(
      Array.from({ length: Math.min(20_000, count - written) }, (_, i) =>
        writer.seal({ communityId, channelId: places[i % places.length] ?? '' }, content),
      ),
    )
    const fresh = {
      authorId,
      device,
      sentAt: Date.now(),
      editedAt: 0,
      withdrawn: false,
      threadId: '',
      origin: undefined,
    }
    await node.alter((rows) => {
      for (const { channelId, id, ...sealed } of writings) {
        rows.put(channelScope(communityId, channelId), message, id, { ...sealed, ...fresh })
      }
    })
  }
  return { ben, room }
}

const comingBack = async (count: number) => {
  const { ben, room } = await awayDuring(count)
  const look = async () => {
    await ben.open()
    for (;;) {
      const { lines = [] } = await ben.ask(core.linesUpdate, { ...room, limit: 50, token: '' })
      if (lines.length > 0) return
    }
  }
  const time = await timed(look)
  await ben.ask(core.sync)
  return { time, ben, room }
}

/** From the start until the home screen can show its communities. */
const startOf = async (person: Person) => {
  const times: number[] = []
  for (let i = 0; i < 5; i++) {
    person.close()
    times.push(
      await timed(async () => {
        await person.open()
        await person.ask(core.communitiesUpdate, { token: '' })
      }),
    )
    await person.ask(core.sync)
  }
  return median(times)
}

const absences = async () => {
  const few = await comingBack(2000)
  const many = await comingBack(200_000)
  const opening = many.time / few.time
  const unread = await startOf(many.ben)
  const { communityId } = many.room
  const places = (await many.ben.community(communityId))?.channels ?? []
  for (const { channelId } of places) await many.ben.ask(core.markRead, { communityId, channelId })
  await many.ben.ask(core.sync)
  return `${opening.toFixed(1)} and ${(unread / (await startOf(many.ben))).toFixed(1)}`
}

/** The first message after somebody came, and after they had to go. */
const changesAmong = async (devices: number) => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  const { communityId } = room
  const crowd = await crowdOf(devices - 1, node)
  anna.close()
  await bring(crowd, communityId, node)
  await anna.open()
  await room.say(anna, 'first')
  const [joins, leaves]: [number[], number[]] = [[], []]
  for (let i = 0; i < 5; i++) {
    const guest = await Stranger.to(node.address)
    await guest.join(await anna.ask(core.createInvite, { communityId, validDays: 1 }))
    await anna.ask(core.sync)
    joins.push(await timed(() => room.say(anna, 'welcome')))
    await anna.ask(core.removeMember, { communityId, userId: guest.id, banned: false })
    await anna.ask(core.sync)
    leaves.push(await timed(() => room.say(anna, 'goodbye')))
    await guest.links.leave(node.address)
  }
  anna.close()
  return { join: median(joins), leave: median(leaves) }
}

const keys = async () => {
  const small = await changesAmong(250)
  const large = await changesAmong(5000)
  return `${(large.join / small.join).toFixed(1)} and ${(large.leave / small.leave).toFixed(1)}`
}

await measure('the first message after somebody joined and after somebody left 5,000 devices, against 250', keys)
await measure(
  'the open channel after 200,000 messages in 300 channels, against 2,000, and starting with them unread, against none',
  absences,
)
await node.end()
