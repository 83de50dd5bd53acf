/** Game tables with several people: how soon the others see a dragged piece, and how much data each of them is sent for it. */
import { setTimeout as wait } from 'node:timers/promises'
import { fromTable } from '../../core/features/games/model'
import { sendEveryMs } from '../../core/features/games/table_visitors'
import { Signals } from '../../core/page/signals'
import * as core from '../../src/core_bridge/core'
import { encode } from '../../src/core_bridge/wire'
import { Person, TestNode } from '../../tests/core_people'
import { Guest } from '../../tests/game_guests'
import { atLeast, atMost, measure, median, printStep } from './shared/measure'

/** What the page that started the table has sent to the others about it. This counts in `send`. */
const sent = { messages: 0, bytes: 0 }
const { send } = Signals.prototype
Signals.prototype.send = function (node, kind, scope, value, to) {
  if (kind.number === fromTable.number) {
    sent.messages++
    sent.bytes += encode(kind.codec, value).length
  }
  return send.call(this, node, kind, scope, value, to)
}

const node = await TestNode.start()

/**
 * Up to ten people drag one piece each, on a table with 300. Returns how long it takes until another person sees a move, and the
 * mean size of a sent change as a share of the table's whole view.
 */
const play = async (count: number) => {
  printStep(`${count} people drag pieces`)
  const [starter, ...others] = await Promise.all(
    Array.from({ length: count }, (_, at) => Person.create(`Player ${at}`, node)),
  )
  if (!starter) throw new Error('nobody came')
  const guests = await Guest.gather(starter, ...others)
  const table = (await guests[0]?.startWithPieces(300)) ?? 0
  // the eleventh and the twelfth only watch
  for (const [at, guest] of guests.entries()) if (at > 0) await guest.sit(table, { watching: at >= 10 })
  const viewOf = ({ person, place }: Guest) => person.ask(core.gameTable, { ...place, tableId: table })
  const move = ({ person, place }: Guest, piece: number, x: number) => {
    const intent = JSON.stringify({ t: 'move', id: piece, x, y: 9, done: false, seen: 0 })
    return person.ask(core.gameAct, { ...place, tableId: table, intent })
  }
  const [mover, viewer] = guests
  if (!mover || !viewer) throw new Error('nobody sits there')
  let isOver = false
  // piece 1 is the mover's
  const dragging = guests.slice(1, 10).map(async (guest, i) => {
    for (let x = 1; !isOver; x++) {
      await move(guest, i + 2, x)
      await wait(sendEveryMs)
    }
  })
  const delays: number[] = []
  Object.assign(sent, { messages: 0, bytes: 0 })
  // no other piece gets as far as 4001, so these positions are found only in a view that has the mover's piece there
  for (let x = 4001; x <= 4100; x++) {
    // people don't move in step with the table's updates
    await wait(Math.random() * sendEveryMs)
    const start = performance.now()
    await move(mover, 1, x)
    while (!(await viewOf(viewer))?.includes(`"x":${x}`)) await wait(1)
    delays.push(performance.now() - start)
  }
  const { messages, bytes } = sent
  isOver = true
  await Promise.all(dragging)
  const viewLength = (await viewOf(viewer))?.length ?? 0
  for (const { person } of guests) person.close()
  return { delay: median(delays), changeShare: bytes / messages / viewLength }
}

const [two, twelve] = [await play(2), await play(12)]
await measure('until another person sees a dragged piece, with 12 people, against 2', atMost(3), () => [
  twelve.delay / two.delay,
  `${twelve.delay.toFixed(0)} ms`,
])
await measure(
  "the size of a table's whole view, against that of a sent change",
  atLeast(20),
  () => 1 / twelve.changeShare,
)
await node.end()
