/** Searches a long history, at the node and on the device. */
import * as core from '../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../tests/core_people'
import { writeMany } from './shared/history'
import { atMost, measure, median, printStep, timed } from './shared/measure'

const [few, many] = [1000, 30_000]
const rounds = 9

const node = await TestNode.start()

/** One message in a hundred has the words "ripe cherries". None has "plums". */
const textOf = (i: number) =>
  i % 100 === 0 ? 'There are ripe cherries in the garden' : `Message ${i} of usual length, as people write`

/**
 * How long a search among `count` messages takes, with and without a result. The node searches open channels. Encrypted ones are
 * searched on the device, which needs all messages for that.
 */
const searchTimes = async (count: number, encrypted: boolean) => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna, { encrypted })
  const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })
  anna.close()
  await writeMany(node, joinAddress, count, textOf)
  await anna.open()
  printStep(`copying ${count.toLocaleString('en')} messages`)
  if (encrypted) while ((await room.lines(anna, count)).length < count);
  const timeOf = async (query: string) => {
    const times: number[] = []
    for (let i = 0; i < rounds; i++) times.push(await timed(() => anna.ask(core.searchMessages, { ...room, query })))
    return median(times)
  }
  const times = { found: await timeOf('ripe cherries'), notFound: await timeOf('plums') }
  anna.close()
  return times
}

const among = `among ${many.toLocaleString('en')} messages, against ${few.toLocaleString('en')}`
for (const [who, encrypted, most] of [
  ['the node', false, 5],
  // The device has to read every message, so its time may grow with their number. Only the newest are in memory: the others take
  // twice as long.
  ['the device', true, 2 * (many / few)],
] as const) {
  const [short, long] = [await searchTimes(few, encrypted), await searchTimes(many, encrypted)]
  const ratio = (what: keyof typeof long) => [long[what] / short[what], `${long[what].toFixed(0)} ms`] as const
  await measure(`${who} finds a word ${among}`, atMost(most), () => ratio('found'))
  await measure(`${who} finds that nobody wrote it ${among}`, atMost(most), () => ratio('notFound'))
}
await node.end()
