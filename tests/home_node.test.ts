/*
 * Checks that the applications survive losing the home node they share: once when it is killed,
 * and once when another program answers on its port. Both tests use one `TestPeople`, so they
 * share a browser and a node folder, and the second test reads the port from that folder after the
 * first has finished.
 */
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { WebSocketServer } from 'ws'
import { TestPeople } from './people'

const people = await TestPeople.start()

test('a killed home node is restarted, and messages written in the meantime arrive', async () => {
  const ada = people.person('Ada')
  const bob = people.person('Bob')
  await Promise.all([ada.open(), bob.open()])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Gardeners'))

  // SIGKILL can't be handled, so the node gets no chance to shut down in order. Bob can only
  // receive the message once a node runs again.
  people.stopNode('SIGKILL')
  await ada.key('composer').fill('Is anybody there?')
  await ada.page.keyboard.press('Enter')
  await bob.page.getByRole('log').getByText('Is anybody there?').waitFor()
  // `faults` already leaves out refused connections. A killed node can break a WebSocket in other
  // ways too, so every fault that mentions one is dropped here.
  expect([...ada.faults, ...bob.faults].filter((fault) => !fault.includes('WebSocket'))).toEqual([])

  ada.killProgram()
  await ada.key('program-ended').waitFor()
})

test('if another program uses the port of the home node, the application still works and sends it nothing', async () => {
  const eve = people.person('Eve')
  await eve.open()
  await eve.createAccount()
  await eve.close()
  people.stopNode()
  const port = Number(readFileSync(join(people.nodeFolder, 'port'), 'utf8'))
  // the node needs a moment to end and free its port
  let impostor: WebSocketServer | undefined
  // Each attempt needs a new server, because one that failed to bind is of no further use. `once`
  // rejects on an error event, which becomes "busy" and leads to another attempt.
  await expect
    .poll(async () => {
      impostor = new WebSocketServer({ port, host: '127.0.0.1' })
      return once(impostor, 'listening').then(
        () => 'taken',
        () => 'busy',
      )
    })
    .toBe('taken')
  let connections = 0
  let messages = 0
  impostor?.on('connection', (socket) => {
    connections++
    socket.on('message', () => messages++)
  })
  await eve.open()
  await eve.page.getByText("The home node on this computer didn't start.").waitFor()
  await eve.key('home').waitFor()
  // Without a connection, the count of zero messages at the end would prove nothing.
  await expect.poll(() => connections).toBeGreaterThan(0)
  // `close` only stops accepting connections, so the open ones are ended first.
  for (const socket of impostor?.clients ?? []) socket.terminate()
  impostor?.close()
  await eve.createCommunity('Garden')
  expect(messages).toBe(0)
})
