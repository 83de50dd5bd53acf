/** Coming back after a long absence against a short one, in a real window. */
import { setTimeout as wait } from 'node:timers/promises'
import type { Browser } from 'playwright-core'
import { openChannelId } from '../../core/model/ids'
import { channelScope } from '../../core/model/kind'
import { Content, channel, message, textContent } from '../../core/model/rows'
import * as core from '../../src/core_bridge/core'
import { emptyOf, encode } from '../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../tests/core_people'
import { People } from '../../tests/people'
import { Stranger } from '../../tests/stranger'
import { measure } from './shared/measure'

const [few, many] = [2000, 50_000]
const channels = 60
const content = encode(Content, textContent('A message of usual length, as people write them.'))

declare const seen: { line: number; mark: number; marks: number; count: number }

/** Notes when the first message and the marks of unread channels are there. */
const look = () => {
  const seen = { line: 0, mark: 0, marks: 0, count: 0 }
  Object.assign(globalThis, { seen })
  setInterval(() => {
    const rows = [...document.querySelectorAll('[data-key^="channel-"]')]
    const marks = rows.filter((row) => /^(99\+|\d+)$/.test(row.lastElementChild?.textContent ?? '')).length
    if (seen.line === 0 && document.querySelector('[data-key="message"]')) seen.line = performance.now()
    if (seen.mark === 0 && marks > 0) seen.mark = performance.now()
    if (marks !== seen.count) seen.marks = performance.now()
    seen.count = marks
  }, 50)
}

interface Task {
  readonly name: string
  readonly pid: number
  /** Microseconds of processor time: what others do on the machine isn't in it. */
  readonly tdur?: number
}

/** The longest piece of work in the window, in milliseconds, for which everything else had to wait. */
const longestTask = async (browser: Browser) => {
  const { traceEvents }: { traceEvents: readonly Task[] } = JSON.parse(String(await browser.stopTracing()))
  const byProcess = new Map<number, number[]>()
  for (const { name, pid, tdur = 0 } of traceEvents) {
    if (name === 'RunTask') byProcess.set(pid, [...(byProcess.get(pid) ?? []), tdur])
  }
  const sum = (times: readonly number[]) => times.reduce((all, time) => all + time, 0)
  const [busiest = []] = [...byProcess.values()].sort((a, b) => sum(b) - sum(a))
  return Math.max(...busiest) / 1000
}

const node = await TestNode.start()
const people = await People.gather()

/** Somebody who was away while so many messages were written. */
const awayDuring = async (count: number) => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna, { encrypted: false })
  const { communityId } = room
  const joinAddress = await anna.ask(core.createInvite, { communityId, validDays: 1 })
  anna.close()
  await node.alter((rows) => {
    const known = rows.read(channelScope(communityId, room.channelId), channel, room.channelId)
    for (let position = 1; known && position < channels; position++) {
      const id = openChannelId()
      rows.put(channelScope(communityId, id), channel, id, { ...known, name: `channel ${position}`, position })
    }
  })
  const ben = people.person(`Ben ${count}`, { VELWYN_NODE_DIR: node.folder })
  await ben.open()
  await ben.createAccount()
  await ben.join(joinAddress)
  await ben.key('message-list').or(ben.key('composer')).first().waitFor()
  await wait(3000)
  await ben.close()
  const writer = await Stranger.to(node.address)
  await writer.join(joinAddress)
  await writer.look()
  const places = [...(writer.copy.communities.get(communityId)?.all(channel).keys() ?? [])]
  const writings = await Promise.all(
    Array.from({ length: count }, (_, i) =>
      writer.seal({ communityId, channelId: places[i % places.length] ?? '' }, content),
    ),
  )
  const { accountId: authorId, deviceId: device } = writer.device
  await node.alter((rows) => {
    for (const { channelId, id, ...sealed } of writings) {
      const said = { ...emptyOf(message.codec), ...sealed, authorId, device, sentAt: Date.now() }
      rows.put(channelScope(communityId, channelId), message, id, said)
    }
  })
  return ben
}

const comingBack = async (count: number) => {
  const ben = await awayDuring(count)
  await ben.open({}, look)
  await ben.key('message').first().waitFor({ timeout: 120_000 })
  await people.browser.startTracing(ben.page, { categories: ['toplevel', 'disabled-by-default-devtools.timeline'] })
  const isOver = () => seen.count > 0 && performance.now() - seen.marks > 5000
  await ben.page.waitForFunction(isOver, undefined, { timeout: 240_000 })
  const task = await longestTask(people.browser)
  const { line, mark, marks } = await ben.page.evaluate(() => seen)
  await ben.close()
  return { line, mark, marks, task }
}

const short = await comingBack(few)
const long = await comingBack(many)
const against = `after ${many.toLocaleString('en')} messages against ${few.toLocaleString('en')}`
await measure(`until the open channel is there, ${against}`, async () => long.line / short.line)
await measure(`until the first unread mark, ${against}`, async () => long.mark / short.mark)
await measure(`until the last one, ${against}`, async () => long.marks / short.marks)
await measure(
  `the longest work for which the window stands still meanwhile, ${against}`,
  async () => `${long.task.toFixed(0)} ms against ${short.task.toFixed(0)}`,
)
await people.leave()
await node.end()
