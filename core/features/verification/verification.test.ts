/*
 * Follows one mark from the comparison of codes, through a second device, to its removal. The
 * people share a room first, so that they can look each other up.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { verifiedMark } from './model'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('two people see one safety code; the mark is there on all devices, and no node can invent it', async () => {
  const [anna, ben, eve] = await Person.gather(node, 'Anna', 'Ben', 'Eve')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, eve)
  await anna.ask(core.sync)
  const ofBen = await anna.ask(core.verifyInfo, { userId: ben.id })
  const ofAnna = await ben.ask(core.verifyInfo, { userId: anna.id })
  expect(ofBen).toMatchObject({ name: 'Ben', verification: 'no', address: ofAnna.ownAddress })
  // Sixty digits make twelve groups of five: eleven with a space after them, and the last without.
  expect(ofBen.safetyCode).toMatch(/^(\d{5} ){11}\d{5}$/)
  expect(ofBen.safetyCode).toBe(ofAnna.safetyCode)
  const { safetyCode, qr } = await anna.ask(core.verifyInfo, { userId: eve.id })
  expect(await anna.ask(core.verifyCompare, { scannedText: ofAnna.qr, safetyCode: ofBen.safetyCode })).toBe(true)
  expect(await anna.ask(core.verifyCompare, { scannedText: qr, safetyCode: ofBen.safetyCode })).toBe(false)
  expect(safetyCode).not.toBe(ofBen.safetyCode)

  // Forgets earlier events, so that 'profile' can only come from the new mark.
  anna.events.length = 0
  await anna.ask(core.setVerified, { userId: ben.id, verified: true })
  await expect.poll(() => anna.events).toContain('profile')
  const laptop = await anna.onNewDevice()
  await laptop.ask(core.sync)
  const seen = async (userId: string) => (await laptop.ask(core.profile, { userId })).verification
  expect(await seen(ben.id)).toBe('verified')
  await node.alter((rows) => {
    const mark = rows.read(anna.id, verifiedMark, ben.id)
    // The signature in this mark covers Ben's account key. Under Eve's id the signing device is
    // still found, but the signature doesn't fit Eve's key, so the answer is 'changed' and not
    // 'verified'.
    if (mark) rows.put(anna.id, verifiedMark, eve.id, mark)
  })
  await expect.poll(() => laptop.ask(core.sync).then(() => seen(eve.id))).toBe('changed')
  await laptop.ask(core.setVerified, { userId: ben.id, verified: false })
  expect(await seen(ben.id)).toBe('no')
})
