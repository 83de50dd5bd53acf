/** How fast the window opens when many messages were written since it was closed, compared with few. */
import { setTimeout as wait } from 'node:timers/promises'
import type { Browser } from 'playwright-core'
import { newOpenChannelId } from '../../core/model/ids'
import { channelScope } from '../../core/model/kind'
import { channel } from '../../core/model/rows'
import * as core from '../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../tests/core_people'
import { TestPeople } from '../../tests/people'
import { writeMany } from './shared/history'
import { atMost, measure, printStep } from './shared/measure'

const [few, many] = [2000, 50_000]
const channels = 60

/** Set in the page by `noteTimes`: when something appeared, and the number of marks. */
declare const seen: { message: number; firstMark: number; lastMark: number; marks: number }

/** Runs in the page: notes when the first message appears, and the first and the last mark of an unread channel. */
const noteTimes = () => {
  const seen = { message: 0, firstMark: 0, lastMark: 0, marks: 0 }
  Object.assign(globalThis, { seen })
  setInterval(() => {
    const rows = [...document.querySelectorAll('[data-key^="channel-"]')]
    const marks = rows.filter((row) =>
      /^(99\+|\d+)$/.test(row.lastElementChild?.firstElementChild?.textContent ?? ''),
    ).length
    if (seen.message === 0 && document.querySelector('[data-key="message"]')) {
      seen.message = performance.now()
      performance.mark('first message')
    }
    if (seen.firstMark === 0 && marks > 0) seen.firstMark = performance.now()
    if (marks !== seen.marks) seen.lastMark = performance.now()
    seen.marks = marks
  }, 50)
}

interface Traced {
  readonly name: string
  readonly pid: number
  readonly tid: number
  readonly ts: number
  /** Microseconds of processor time, which other programs on the machine don't change. */
  readonly tdur?: number
}

/** The longest task after the first message was shown, in milliseconds. The window doesn't react during a task. */
const longestTask = async (browser: Browser) => {
  const { traceEvents }: { traceEvents: readonly Traced[] } = JSON.parse(String(await browser.stopTracing()))
  const shown = traceEvents.find(({ name }) => name === 'first message')
  return traceEvents
    .filter(({ name, pid, tid, ts }) => name === 'RunTask' && pid === shown?.pid && tid === shown.tid && ts > shown.ts)
    .reduce((longest, { tdur = 0 }) => Math.max(longest, tdur / 1000), 0)
}

const node = await TestNode.start()
const people = await TestPeople.start()

/** Returns a person who was away while `count` messages were written. */
const awayDuring = async (count: number) => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna, { encrypted: false })
  const { communityId } = room
  const joinAddress = await anna.ask(core.createInvite, { communityId, validDays: 1 })
  anna.close()
  await node.alter((rows) => {
    const general = rows.read(channelScope(communityId, room.channelId), channel, room.channelId)
    for (let position = 1; general && position < channels; position++) {
      const id = newOpenChannelId()
      rows.put(channelScope(communityId, id), channel, id, { ...general, name: `channel ${position}`, position })
    }
  })
  const ben = people.person(`Ben ${count}`, { VELWYN_NODE_DIR: node.folder })
  await ben.open()
  await ben.createAccount()
  await ben.join(joinAddress)
  await ben.key('message-list').or(ben.key('composer')).first().waitFor()
  await wait(3000) // until the page has copied the community
  await ben.close()
  await writeMany(node, joinAddress, count)
  return ben
}

const comingBack = async (count: number) => {
  const ben = await awayDuring(count)
  printStep(`opening the window after ${count.toLocaleString('en')} messages`)
  const categories = ['disabled-by-default-devtools.timeline', 'blink.user_timing']
  await people.browser.startTracing(undefined, { categories })
  await ben.open({}, noteTimes)
  await ben.key('message').first().waitFor({ timeout: 120_000 })
  const hasAllMarks = () => seen.marks > 0 && performance.now() - seen.lastMark > 5000
  await ben.page.waitForFunction(hasAllMarks, undefined, { timeout: 240_000 })
  const task = await longestTask(people.browser)
  const { message, firstMark, lastMark } = await ben.page.evaluate(() => seen)
  await ben.close()
  return { message, firstMark, lastMark, task }
}

const short = await comingBack(few)
const long = await comingBack(many)
const after = `after ${many.toLocaleString('en')} messages, against ${few.toLocaleString('en')}`
const ratio = (what: keyof typeof long) => [long[what] / short[what], `${long[what].toFixed(0)} ms`] as const
await measure(`until the open channel is there ${after}`, atMost(2), () => ratio('message'))
await measure('until the first unread mark', atMost(3), () => ratio('firstMark'))
await measure('until the last one', atMost(5), () => ratio('lastMark'))
await measure("the longest time for which the window doesn't react", atMost(100, 'ms'), () => [
  long.task,
  `${short.task.toFixed(0)} ms after ${few.toLocaleString('en')}`,
])
await people.end()
await node.end()
