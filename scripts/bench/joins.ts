/**
 * Joining a large community compared with a small one: how long it takes for the newcomer and for the next person who writes,
 * and how much work the node has.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { servingProcess } from '../../host/system/data_directory'
import * as core from '../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../tests/core_people'
import { addMembers, crowdOf } from './shared/crowd'
import { atMost, measure, median, printStep, timed } from './shared/measure'
import { processorTimeOf } from './shared/processor_time'

const [few, many] = [20, 5000]
/** The first message after a join is written by the newcomer in every other round, and else by another member. */
const rounds = 12

const node = await TestNode.start()
const anna = await Person.create('Anna', node)
const crowd = await crowdOf(many, node)

/** Types for two seconds, as people do before they send. Meanwhile the page prepares the encryption. */
const type = async (person: Person, room: Room) => {
  await person.ask(core.sendTyping, { ...room })
  await wait(2000)
}

const joinsAmong = async (count: number) => {
  printStep(`joining a community of ${count.toLocaleString('en')}`)
  const room = await Room.create(anna)
  const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })
  anna.close()
  await addMembers(crowd.slice(0, count), room.communityId, node)
  await anna.open()
  await room.say(anna, 'first')
  const times: Record<'join' | 'writtenByNewcomer' | 'writtenByMember' | 'afterRemoval' | 'workOfNode', number[]> = {
    join: [],
    writtenByNewcomer: [],
    writtenByMember: [],
    afterRemoval: [],
    workOfNode: [],
  }
  for (let i = 0; i < rounds; i++) {
    const ben = await Person.create('Ben', node)
    await ben.ask(core.sync)
    const pid = servingProcess(node.folder)?.pid ?? 0
    const before = processorTimeOf(pid)
    const joining = async () => {
      await ben.ask(core.joinLink, { joinAddress })
      await ben.ask(core.linesUpdate, { ...room, limit: 50, token: '' })
      await ben.ask(core.membersUpdate, { ...room, token: '' })
    }
    times.join.push(await timed(joining))
    if (i % 2 === 0) {
      await type(ben, room)
      times.writtenByNewcomer.push(await timed(() => room.say(ben, 'hello')))
      // by now the node has sent all other members the news that somebody joined
      times.workOfNode.push(processorTimeOf(pid) - before)
    }
    // both pages run in this process: unfinished work of the newcomer's page would slow down the other one
    ben.close()
    await anna.ask(core.sync)
    if (i % 2 === 1) {
      await type(anna, room)
      times.writtenByMember.push(await timed(() => room.say(anna, 'welcome')))
    }
    await anna.ask(core.removeMember, { ...room, userId: ben.id, banned: false })
    await anna.ask(core.sync)
    times.afterRemoval.push(await timed(() => room.say(anna, 'goodbye')))
  }
  return (what: keyof typeof times) => median(times[what])
}

const small = await joinsAmong(few)
const large = await joinsAmong(many)
const among = `among ${many.toLocaleString('en')}, against ${few}`
await measure(`until a newcomer reads and sees members, ${among}`, atMost(2), () => large('join') / small('join'))
await measure(
  `the newcomer's first message, ${among}`,
  atMost(2),
  () => large('writtenByNewcomer') / small('writtenByNewcomer'),
)
await measure(
  `another member's first message after somebody joined, ${among}`,
  atMost(2),
  () => large('writtenByMember') / small('writtenByMember'),
)
await measure(
  `the first message after a member was removed, ${among}`,
  atMost(5),
  () => large('afterRemoval') / small('afterRemoval'),
)
// the node sends a newcomer all members, since their page has to encrypt for them
await measure(`the node's work for a newcomer, ${among}`, atMost(4), () => large('workOfNode') / small('workOfNode'))
await node.end()
