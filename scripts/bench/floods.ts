/** What other people notice when somebody floods a node: its memory and its longest pause, compared with a busy evening. */
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { bot, botsScope } from '../../core/features/bots/model'
import { randomId } from '../../core/model/ids'
import { linksScope } from '../../core/model/kind'
import { Content, inviteLink, textContent } from '../../core/model/rows'
import { write } from '../../core/protocol/node_operations'
import { servingProcess } from '../../host/system/data_directory'
import * as core from '../../src/core_bridge/core'
import { emptyOf, encode } from '../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../tests/core_people'
import {
  askWithoutReading,
  newAccount,
  openIdleConnections,
  signInFrom,
  unfinishedMessage,
  upgradeRequest,
} from '../../tests/floods'
import { Stranger } from '../../tests/stranger'
import { atMost, measure, printStep } from './shared/measure'

/** Environment variables that turn on the node's rate limits, which are off in tests. */
const withLimits = { VELWYN_NODE_PACE: '' }
/** Only builds the node's program. Each measurement starts another node from it. */
const builtNode = await TestNode.start(undefined, withLimits)
const flooderAddress = '198.51.100.7'
/** The node refuses messages of more than 2 MiB. */
const almostTooLarge = 1_900_000

interface Highest {
  /** In milliseconds. */
  readonly pause: number
  readonly memory: number
}

/** Measures a new node during a flood. `prepare` returns the function that floods it. */
const measureFlood = async (prepare: (node: TestNode) => Promise<() => Promise<unknown>>) => {
  const node = await builtNode.startAnother(withLimits)
  const flood = await prepare(node)
  const workerData = { address: node.address, pid: servingProcess(node.folder)?.pid }
  const watcher = new Worker(join(import.meta.dirname, 'floods/watch.mjs'), { workerData })
  await wait(1000)
  await flood()
  watcher.postMessage('')
  const [highest]: Highest[] = await once(watcher, 'message')
  await watcher.terminate()
  await node.end()
  return highest ?? { pause: 0, memory: 0 }
}

printStep('a busy evening')
/** The figures to which those of floods are compared: twenty people write twice a second. */
const evening = await measureFlood(async (node) => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna, { encrypted: false })
  const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })
  const content = encode(Content, textContent('A message of usual length, as people write them.'))
  const people = await Promise.all(
    Array.from({ length: 20 }, async () => {
      const guest = await Stranger.create(node.address)
      await guest.join(joinAddress)
      await guest.resync()
      return guest
    }),
  )
  return async () => {
    for (let i = 0; i < 6; i++) {
      const writings = await Promise.all(people.map((guest) => guest.seal(room, content)))
      await Promise.all(writings.map((writing, j) => people[j]?.links.call(node.address, write, writing)))
      await wait(500)
    }
    anna.close()
  }
})

/** During the busy evening a node pauses for some eight milliseconds; people notice a fifth of a second. */
const mostPause = atMost(20)

/** Prints the highest figures of a flood as multiples of those of the busy evening. */
const compare = async (what: string, prepare: Parameters<typeof measureFlood>[0]) => {
  let highest = evening
  await measure(`the node's longest pause while ${what}`, mostPause, async () => {
    highest = await measureFlood(prepare)
    return [highest.pause / evening.pause, `${highest.pause.toFixed(0)} ms`]
  })
  await measure(`its memory while ${what}`, atMost(4), () => highest.memory / evening.memory)
}

await compare('3,000 strangers connect and send nothing', async (node) => async () => {
  const sockets = await openIdleConnections(node.address, 3000, upgradeRequest(flooderAddress))
  for (const socket of sockets) socket.destroy()
})

await compare('1,000 strangers begin large messages', async (node) => async () => {
  const sockets = await openIdleConnections(node.address, 1000, upgradeRequest(flooderAddress))
  for (const socket of sockets) socket.write(unfinishedMessage)
  await wait(3000)
  for (const socket of sockets) socket.destroy()
})

await compare('one account asks for 400 MB and reads nothing', async (node) => {
  const account = newAccount(node.address)
  const pages = await Promise.all(Array.from({ length: 20 }, () => signInFrom(node.address, flooderAddress, account)))
  return async () => {
    for (const page of pages) askWithoutReading(page, 1000)
    await wait(3000)
    for (const { socket } of pages) socket.terminate()
  }
})

await compare('one account never ends its large questions', async (node) => {
  const account = newAccount(node.address)
  const pages = await Promise.all(Array.from({ length: 20 }, () => signInFrom(node.address, flooderAddress, account)))
  return async () => {
    for (const { socket } of pages) socket.send(Buffer.alloc(almostTooLarge), { fin: false })
    await wait(3000)
    for (const { socket } of pages) socket.terminate()
  }
})

await compare('somebody lists their bots where 4,500 exist', async (node) => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  anna.close()
  await node.alter((rows) => {
    for (let i = 0; i < 4500; i++) {
      rows.put(botsScope, bot, randomId(), {
        ...emptyOf(bot.codec),
        communityId: randomId(),
        rules: 'x'.repeat(32_000),
      })
    }
  })
  await anna.open()
  return async () => {
    for (let i = 0; i < 20; i++) await anna.ask(core.bots, room)
    anna.close()
  }
})

await compare('a member is removed where 100,000 invite links exist', async (node) => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  for (const person of [anna, ben]) person.close()
  await node.alter((rows) => {
    for (let i = 0; i < 100_000; i++) {
      rows.put(linksScope, inviteLink, randomId(), { ...emptyOf(inviteLink.codec), communityId: randomId() })
    }
  })
  await anna.open()
  return async () => {
    await anna.ask(core.removeMember, { ...room, userId: ben.id, banned: true })
    anna.close()
  }
})

await builtNode.end()
