/** Joining a large community against a small one: for the newcomer, for whoever writes next, and for the node. */
import { whoServes } from '../../host/system/data_directory'
import * as core from '../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../tests/core_people'
import { bring, crowdOf } from './shared/crowd'
import { atMost, doing, measure, median, timed } from './shared/measure'
import { processorTimeOf } from './shared/processor_time'

const [few, many] = [20, 5000]
const rounds = 5

const node = await TestNode.start()
const anna = await Person.create('Anna', node)
const crowd = await crowdOf(many, node)

const joinsAmong = async (count: number) => {
  doing(`people join ${count.toLocaleString('en')}`)
  const room = await Room.create(anna)
  const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })
  anna.close()
  await bring(crowd.slice(0, count), room.communityId, node)
  await anna.open()
  await room.say(anna, 'first')
  const times: { join: number; own: number; next: number; leave: number; node: number }[] = []
  for (let i = 0; i < rounds; i++) {
    const ben = await Person.create('Ben', node)
    await ben.ask(core.sync)
    const pid = whoServes(node.folder)?.pid ?? 0
    const before = processorTimeOf(pid)
    const join = await timed(async () => {
      await ben.ask(core.joinLink, { joinAddress })
      await ben.ask(core.linesUpdate, { ...room, limit: 50, token: '' })
      await ben.ask(core.membersUpdate, { ...room, token: '' })
    })
    const worked = processorTimeOf(pid) - before
    const own = await timed(() => room.say(ben, 'hello'))
    await anna.ask(core.sync)
    const next = await timed(() => room.say(anna, 'welcome'))
    ben.close()
    await anna.ask(core.removeMember, { ...room, userId: ben.id, banned: false })
    await anna.ask(core.sync)
    times.push({ join, own, next, leave: await timed(() => room.say(anna, 'goodbye')), node: worked })
  }
  const of = (what: keyof (typeof times)[number]) => median(times.map((time) => time[what]))
  return { join: of('join'), own: of('own'), next: of('next'), leave: of('leave'), node: of('node') }
}

const small = await joinsAmong(few)
const large = await joinsAmong(many)
const among = `among ${many.toLocaleString('en')}, against ${few}`
await measure(`until a newcomer reads and sees members, ${among}`, atMost(2), () => large.join / small.join)
await measure(`the newcomer's first message, ${among}`, atMost(2), () => large.own / small.own)
await measure(`the next message of somebody else, ${among}`, atMost(2), () => large.next / small.next)
await measure(`the next message after somebody had to leave, ${among}`, atMost(5), () => large.leave / small.leave)
await measure(`what the node works for a newcomer, ${among}`, atMost(2), () => large.node / small.node)
await node.end()
