/*
 * Plays whole scenarios of adding and removing devices, with several people as clients of real
 * test nodes, and checks what each device can read afterwards. Linking follows a fixed order: one
 * device starts a link and shows a code, an empty device uses the code, the first waits until it
 * has come and then approves or cancels. The promise of the joining device settles only after
 * that, so the tests keep it and await it later. The tests share one node and create their own
 * people on it; those that need a node to be away, or a second home, start another and end it
 * themselves.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { DeviceStore } from '../../../host/device_store'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { noisyPng } from '../../../tests/noisy_png'
import { Stranger } from '../../../tests/stranger'
import { randomBytes } from '../../model/keys'
import { officeScope } from '../../model/kind'
import { sealedKey, wordsSecret } from '../../model/rows'
import { openLink } from '../../page/connections'
import { entropyOf } from '../../page/recovery_words'
import { sealedName } from '../moving/model'
import { newCode, secretsOf } from './link_code'
import { findNewcomer, leaveInLinkBox, openLinkBox, welcomeNewcomer } from './model'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/** Waits until a new device has used the code, as the dialog does. */
const waitForNewcomer = async (person: Person) => {
  // Asks again as long as the answer is falsy. A rejected request ends the loop and reaches the
  // caller, which the test with changed messages relies on.
  while (!(await person.ask(core.waitLink)));
}

/**
 * The usual answers of the person who approves. The first test overrides withFiles, because it
 * also checks a copied picture.
 */
const agreed = { withHistory: true, withFiles: false, deviceName: 'Linux' }

test('a device added with a code gets the old messages, even if it was closed while it copied them', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const picture = noisyPng(60, 60)
  const messageId = await anna.ask(core.queueMessage, { ...room, text: '', picture, files: [], fallbackText: '' })
  await anna.ask(core.sendQueued, { localId: messageId })
  // Together with the picture this makes 150 messages, more than the 100 that the history copies
  // in one step, so the copying doesn't fit in a single step.
  const many = Array.from({ length: 149 }, (_, i) => `message ${i}`)
  for (const text of many) await room.say(ben, text)
  expect(await room.texts(anna)).toHaveLength(150)
  await anna.ask(core.markRead, room)

  const { code } = await anna.ask(core.startLink)
  const laptop = anna.onEmptyDevice()
  // The code is typed in lower case with spaces for the hyphens, which must work too. Not awaited
  // yet: it can't finish before Anna approves.
  const linked = laptop.link(code.toLowerCase().replaceAll('-', ' '))
  await waitForNewcomer(anna)
  const offer = { available: true, messageCount: 150, fileBytes: picture.length }
  expect(await anna.ask(core.historyOffer)).toMatchObject(offer)
  await anna.ask(core.approveDevice, { ...agreed, withFiles: true })
  await linked
  expect(await anna.ask(core.devices)).toMatchObject([
    { name: 'Linux', isThisDevice: true },
    { name: 'Linux 2', isThisDevice: false },
  ])

  // Interrupts the copying. The task stays among the account's rows at the home node, so the
  // reopened device finds it still active and continues.
  laptop.close()
  await laptop.open()
  const progress = (person: Person) => person.ask(core.historyProgress)
  const done = { state: 'done', done: 150, total: 150 }
  // Polled, because the copying runs in the background. The receiver shows the larger of its own
  // count and the node's, while the sender knows only what was reported to the node.
  await expect.poll(() => progress(laptop)).toMatchObject({ ...done, direction: 'receive' })
  await expect.poll(() => progress(anna)).toMatchObject({ ...done, direction: 'send' })
  // Hides the progress on this device only: the task's id goes into its own store, and the
  // progress then has an empty direction.
  await laptop.ask(core.dismissHistoryBanner)
  expect(await progress(laptop)).toMatchObject({ direction: '' })
  // From here on the laptop can't fetch anything, so the lines and the picture below must come
  // from what it has stored.
  await node.kill()
  expect(await laptop.ask(core.linesUpdate, { ...room, limit: 400, token: '' })).toMatchObject({
    lines: ['', ...many].map((text) => ({ text })),
  })
  // The state is reported as done only after the pictures were copied, so the picture must be here
  // by now.
  expect(await laptop.ask(core.lineImage, { ...room, messageId })).toEqual(picture)
  // The following tests use the same node.
  await node.start()
})

test('a new device gets the messages of a node that was away when it came, as soon as that is back', async () => {
  const elsewhere = await node.startAnother()
  const [anna, ben] = await Promise.all([Person.create('Anna', node), Person.create('Ben', elsewhere)])
  const room = await Room.create(ben)
  await room.addMembers(ben, anna)
  await room.say(ben, 'before')
  expect(await room.texts(anna)).toEqual(['before'])
  // The node is away before the device is added, so its history can't be part of the first offer.
  // Anna's page queues it and gives the keys once the node is back.
  await elsewhere.kill()

  const laptop = await anna.onAddedDevice()
  await elsewhere.start()
  // The laptop may not know the room yet, and then the request fails. An empty list lets the poll
  // go on.
  const texts = () => room.texts(laptop).catch(() => [])
  await expect.poll(texts).toEqual(['before'])
  await room.say(ben, 'after')
  await expect.poll(texts).toEqual(['before', 'after'])
  await elsewhere.end()
})

test('a new device that is closed at once can later read what was written meanwhile at a node that had never met it', async () => {
  const elsewhere = await node.startAnother()
  const [anna, ben] = await Promise.all([Person.create('Anna', node), Person.create('Ben', elsewhere)])
  const room = await Room.create(ben)
  await room.addMembers(ben, anna)
  // Makes sure that Anna's page is up to date before it adds the device.
  await anna.ask(core.sync)
  const laptop = await anna.onAddedDevice()
  // Closed before Ben writes, so the laptop can't take part in what happens at his node meanwhile.
  laptop.close()
  await room.say(ben, 'first word')
  const [added] = (await anna.ask(core.devices)).filter(({ isThisDevice }) => !isThisDevice)
  const rowsOfAnna = 'SELECT value FROM rows JOIN scopes ON number = scope WHERE kind = ? AND scopes.id = ?'
  const keys = () => elsewhere.select(rowsOfAnna, sealedKey.number, anna.id).join()
  // Waits until a sealed key among Anna's rows at Ben's node names the new device. Opening the
  // laptop earlier would not show that the key was provided without it.
  await expect.poll(keys).toContain(added?.id)
  await laptop.open()
  await expect.poll(() => room.texts(laptop)).toEqual(['first word'])
  await elsewhere.end()
})

test('a page that asks for the newest list of devices twice at once gets it twice', async () => {
  const { links } = await Stranger.create(node.address)
  // Both calls have to settle: if one answer served only one of them, Promise.all would never
  // finish and the test would time out.
  await Promise.all([links.syncProfile(node.address), links.syncProfile(node.address)])
  await links.disconnect(node.address)
})

test('no device is added if two use the same code, or the person doesn’t agree', async () => {
  const anna = await Person.create('Anna', node)
  const { code, qr } = await anna.ask(core.startLink)
  // The scanned code carries the server address as well as the code, so the new device needs no
  // further input.
  expect(await anna.ask(core.parseWords, { scannedText: qr })).toEqual([anna.account.serverAddress, code])
  await expect(anna.ask(core.parseWords, { scannedText: 'https://velwyn.example' })).rejects.toThrow('not a Velwyn')
  const [laptop, thief] = [anna.onEmptyDevice(), anna.onEmptyDevice()]
  // The expectation is attached at once, because the rejection may come while the test still waits
  // for something else. Otherwise it would count as unhandled.
  const first = expect(laptop.link(code)).rejects.toThrow('another device is using this code')
  await waitForNewcomer(anna)
  await expect(thief.link(code)).rejects.toThrow('another device is using this code')
  await first
  // Anna's side has to refuse too. Since she can't tell which of the two devices is hers, the code
  // is worthless for both.
  await expect(anna.ask(core.approveDevice, agreed)).rejects.toThrow('another device is using this code')

  const next = await anna.ask(core.startLink)
  // Here the code is used properly, but Anna cancels instead of approving, and the new device has
  // to learn that.
  const refused = expect(anna.onEmptyDevice().link(next.code)).rejects.toThrow("isn't showing this code any more")
  await waitForNewcomer(anna)
  await anna.ask(core.cancelLink)
  await refused
  laptop.close()
  const third = await anna.ask(core.startLink)
  const phone = anna.onEmptyDevice()
  const ended = expect(phone.link(third.code)).rejects.toThrow()
  await waitForNewcomer(anna)
  await phone.ask(core.cancelLink)
  await ended
  // This code has only 8 letters and digits instead of 12, so its form is refused.
  await expect(laptop.link('R3VD-8NWC')).rejects.toThrow('A code has 12 letters and digits')
  expect(await anna.ask(core.devices)).toHaveLength(1)
})

test('if a new device gives up just before the person agrees to it, they read that, and no history waits for it', async () => {
  const anna = await Person.create('Anna', node)
  const { code } = await anna.ask(core.startLink)
  const phone = anna.onEmptyDevice()
  const ended = expect(phone.link(code)).rejects.toThrow()
  await waitForNewcomer(anna)
  await phone.ask(core.cancelLink)
  await ended
  let now = performance.now()
  // Each reading of the clock moves it on by five seconds, so a wait that is measured with it runs
  // out after a few readings. It starts at the real time and never goes backwards.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 5000))
  await expect(anna.ask(core.approveDevice, agreed)).rejects.toThrow('the new device stopped')
  // The clock is shared by everything in this process, so it has to run normally again before the
  // next requests.
  clock.mockRestore()
  // The history is offered before the new device signs in. Without the cancellation the task would
  // stay active for a device that never comes.
  expect(await anna.ask(core.historyProgress)).toMatchObject({ state: 'cancelled' })
  expect(await anna.ask(core.devices)).toHaveLength(1)
})

test('no device is added if somebody changes the messages between the two devices', async () => {
  const anna = await Person.create('Anna', node)
  const { code } = await anna.ask(core.startLink)
  const link = await openLink(node.address)
  const { box: shown } = await secretsOf(code)
  // Random bytes take the place of a real newcomer's message, which Anna's page must notice. The
  // call isn't awaited, and its failure is ignored, as the link is closed below.
  link.call(leaveInLinkBox, { box: shown, newcomer: randomBytes(200) }).catch(() => {})
  await expect(waitForNewcomer(anna)).rejects.toThrow("The codes didn't match")
  link.close()

  // a manipulated node could answer in place of the account
  const eve = await Stranger.create(node.address)
  // Now the other direction: Eve opens the box for a code of her own, waits until the new device
  // has left its message, and answers it with random bytes.
  const other = newCode()
  const { box } = await secretsOf(other)
  await eve.links.ask(node.address, openLinkBox, { box })
  const refused = expect(anna.onEmptyDevice().link(other)).rejects.toThrow("The codes didn't match")
  while (!(await eve.links.ask(node.address, findNewcomer, { box })));
  await eve.links.ask(node.address, welcomeNewcomer, { box, welcome: randomBytes(200) })
  await refused
  expect(await anna.ask(core.devices)).toHaveLength(1)
})

test('a removed device reads nothing new and has no recovery words; typing them adds it again', async () => {
  const elsewhere = await node.startAnother()
  const [anna, ben] = await Promise.all([Person.create('Anna', node), Person.create('Ben', elsewhere)])
  await anna.ask(core.confirmRecoveryWords)
  const words = (await anna.ask(core.recoveryWords)).join(' ')
  const laptop = await anna.onNewDevice()
  const room = await Room.create(ben)
  await room.addMembers(ben, anna)
  await room.say(ben, 'for both')
  // The laptop must have read something before it is removed, or the later refusals could have
  // another cause.
  await expect.poll(() => room.texts(laptop)).toEqual(['for both'])

  const laptopId = (await anna.ask(core.devices)).find(({ isThisDevice }) => !isThisDevice)?.id ?? ''
  await anna.ask(core.removeDevice, { deviceId: laptopId })
  await expect(laptop.ask(core.sync)).rejects.toThrow('DEVICE_REMOVED')
  await expect(laptop.ask(core.recoveryWords)).rejects.toThrow('DEVICE_REMOVED')
  const elsewhereSays = () => laptop.ask(core.syncCommunity, room).catch(String)
  // Ben's node may hear of the removal later than Anna's home node, hence the poll. Only then is
  // the next message written.
  await expect.poll(elsewhereSays).toContain('DEVICE_REMOVED')
  await room.say(ben, 'for one')
  expect(await room.texts(anna)).toEqual(['for both', 'for one'])

  // The store is read directly from the folder, so the device has to be closed first. The bytes
  // behind the recovery words must be gone from the stored account, not just refused by the page.
  laptop.close()
  const store = new DeviceStore(laptop.folder)
  const [account] = await store.read(['account'])
  store.close()
  expect(Buffer.from(account ?? []).includes(Buffer.from(entropyOf(words)))).toBe(false)
  // The home node must not keep the removed device's row for the words either.
  expect(await node.alter((rows) => rows.read(officeScope(anna.id), wordsSecret, laptopId))).toBeUndefined()

  await laptop.open()
  await expect(laptop.ask(core.sync)).rejects.toThrow('DEVICE_REMOVED')
  const others = (await ben.ask(core.recoveryWords)).join(' ')
  // Ben's words are well formed but belong to another account, so they can't bring this device
  // back.
  await expect(laptop.ask(core.readdDevice, { recoveryWords: others })).rejects.toThrow("These words don't unlock")
  await laptop.ask(core.readdDevice, { recoveryWords: words })
  await room.say(ben, 'for both again')
  // The message 'for one' stays missing: it was written while the laptop was removed, and being
  // added again doesn't give access to it.
  expect(await room.texts(laptop)).toEqual(['for both', 'for both again'])
  expect(await laptop.ask(core.recoveryWords)).toEqual(words.split(' '))
  await elsewhere.end()
})

test('a device that was removed while it was offline tells the application as soon as it is back', async () => {
  const anna = await Person.create('Anna', node)
  const laptop = await anna.onNewDevice()
  const laptopId = (await anna.ask(core.devices)).find(({ isThisDevice }) => !isThisDevice)?.id ?? ''
  laptop.close()
  await anna.ask(core.removeDevice, { deviceId: laptopId })
  // Forgets earlier events, so that only those after the reopening can satisfy the check.
  laptop.events.length = 0
  await laptop.open()
  await expect.poll(() => laptop.events).toContain('')
})

test('a new device names the communities that it can’t show yet, however it is added; their home node knows no names', async () => {
  const elsewhere = await node.startAnother()
  const [anna, ben] = await Promise.all([Person.create('Anna', node), Person.create('Ben', elsewhere)])
  await anna.ask(core.confirmRecoveryWords)
  const room = await Room.create(ben, { name: 'Garden' })
  await room.addMembers(ben, anna)
  const storedNames = () =>
    node.select('SELECT value FROM rows WHERE id = ? AND kind = ?', room.communityId, sealedName.number)
  // The home node holds one row with the name of this community, though the community lives at the
  // other node. The next line checks that the name can't be read in it.
  await expect.poll(storedNames).toHaveLength(1)
  expect(String(storedNames())).not.toContain('Garden')
  const words = (await anna.ask(core.recoveryWords)).join(' ')
  // With the community's node away, the new devices can learn the name only through the account's
  // home node.
  await elsewhere.kill()
  // The laptop is added with a code, while the phone starts empty and is opened with the recovery
  // words, so both ways are covered.
  const [laptop, phone] = [await anna.onAddedDevice(), anna.onEmptyDevice()]
  await phone.open(words)
  expect([laptop.warnings, phone.warnings]).toEqual([['Garden'], ['Garden']])
  await elsewhere.start()
  await expect.poll(() => laptop.community(room.communityId)).toBeDefined()
  await elsewhere.end()
})

test('an account’s first device has no recovery words either once it was removed', async () => {
  const anna = await Person.create('Anna', node)
  const words = await anna.ask(core.recoveryWords)
  await anna.ask(core.sync)
  const laptop = await anna.onNewDevice()
  await expect.poll(() => anna.events).toContain('profile')
  // Relies on the list beginning with the account's first device, which is Anna's.
  const [first] = await laptop.ask(core.devices)
  await laptop.ask(core.removeDevice, { deviceId: first?.id ?? '' })
  await expect.poll(() => anna.ask(core.sync).catch(String)).toContain('DEVICE_REMOVED')
  await expect(anna.ask(core.recoveryWords)).rejects.toThrow('DEVICE_REMOVED')
  anna.close()
  const store = new DeviceStore(anna.folder)
  const [account] = await store.read(['account'])
  store.close()
  expect(Buffer.from(account ?? []).includes(Buffer.from(entropyOf(words.join(' '))))).toBe(false)

  // it can be erased for a new account, and the old one goes on
  await anna.open()
  await expect.poll(() => anna.ask(core.sync).catch(String)).toContain('DEVICE_REMOVED')
  // Erases only what this device has. The account itself stays, as the laptop still finds its one
  // device below.
  expect(await anna.ask(core.deleteAccount, { dataDirectory: '' })).toEqual([])
  expect(await anna.ask(core.hasAccount, { dataDirectory: '' })).toBe(false)
  expect(await laptop.ask(core.devices)).toHaveLength(1)
})

test('if the key of the store is lost, and even its locked copy, the recovery words restore the account', async () => {
  const anna = await Person.create('Anna', node)
  const words = (await anna.ask(core.recoveryWords)).join(' ')
  const room = await Room.create(anna)
  const unlock = { dataDirectory: '', serverAddress: node.address }
  const loseKey = async () => {
    anna.close()
    // Only the key itself is lost here; the locked copy beside it stays, and the recovery words
    // can open that.
    rmSync(join(anna.folder, 'device.key'))
    await expect(anna.open()).rejects.toThrow('KEY_UNAVAILABLE')
  }
  // if a full disk has left only half of the copy, the next start repairs it
  const copy = join(anna.folder, 'device.key.locked')
  const { length } = readFileSync(copy)
  anna.close()
  writeFileSync(copy, 'half')
  await anna.open()
  // A start with an intact key writes the copy anew, so it gets its full length back.
  await expect.poll(() => readFileSync(copy).length).toBe(length)
  await loseKey()
  await anna.ask(core.unlockAccount, { ...unlock, recoveryWords: words })
  expect((await anna.ask(core.devices)).length).toBe(1)

  await loseKey()
  anna.close()
  // Now both are unusable, so the words have to restore the account with the help of the node
  // instead of the copy.
  writeFileSync(copy, 'half')
  await expect(anna.open()).rejects.toThrow('KEY_UNAVAILABLE')
  // Eleven times this word and then 'about' make twelve words that belong to no account on the
  // node.
  const unknown = 'abandon '.repeat(11)
  await expect(anna.ask(core.unlockAccount, { ...unlock, recoveryWords: `${unknown}about` })).rejects.toThrow(
    'No account',
  )
  expect(await anna.ask(core.unlockAccount, { ...unlock, recoveryWords: words })).toMatchObject({
    account: { id: anna.id },
  })
  // The store was lost with its key, so the community must have come from the node again.
  expect(await anna.community(room.communityId)).toMatchObject({ name: 'Garden' })
})

test('a device that is added while people join and write gets all that was written, from two nodes', async () => {
  const far = await node.startAnother()
  const [anna, ...others] = await Promise.all([
    Person.create('Anna', node),
    Person.create('Ben', node),
    Person.create('Cleo', far),
  ])
  // Holds for each owner what was written in their room, in order, to compare with what the laptop
  // shows.
  const written = others.map((): string[] => [])
  const rooms = await Promise.all(others.map((owner) => Room.create(owner)))
  for (const [i, room] of rooms.entries()) await room.addMembers(others[i] as Person, anna)
  let isAdded = false
  const busy = rooms.map(async (room, i) => {
    const owner = others[i] as Person
    // Keeps both rooms busy for as long as the device is being added. The flag is checked between
    // rounds, so a round that has begun is completed.
    while (!isAdded) {
      // each new member has the next message sealed with another key
      await room.addMembers(owner, await Person.create('Dan', node))
      // The text is the number of messages written so far: '0', then '1', and so on. A gap or a
      // wrong order is then easy to see.
      const text = `${written[i]?.length}`
      await room.say(owner, text)
      written[i]?.push(text)
    }
  })
  const laptop = await anna.onAddedDevice()
  isAdded = true
  // The last rounds must be over before the comparison, as they still add to the lists.
  await Promise.all(busy)
  for (const [i, room] of rooms.entries()) await expect.poll(() => room.texts(laptop)).toEqual(written[i])
  await far.end()
})
