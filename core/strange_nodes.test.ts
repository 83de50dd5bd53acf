/** At which nodes a page signs in, and what the others learn all the same. */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../src/core_bridge/core'
import { decode } from '../src/core_bridge/wire'
import { Person, Room, TestNode } from '../tests/core_people'
import { randomId } from './model/ids'
import { activeDevices, KnownProfile } from './model/profile'
import { communityKeeper, membership, otherNode } from './model/rows'
import { Connections } from './page/connections'
import { Session } from './page/session'
import { joinInvited, startDirect } from './protocol/node_operations'

/**
 * Both nodes serve all tests of this file, so rows of earlier people remain in them and queries
 * have to name an account.
 */
let home: TestNode
let strange: TestNode
beforeAll(async () => {
  home = await TestNode.start()
  strange = await home.startAnother()
})
afterAll(async () => {
  await strange.end()
  await home.end()
})

/**
 * The placeholders take the number of a kind and the id of an account, in this order.
 */
const ofAccount = 'SELECT value FROM rows JOIN scopes ON number = scope WHERE kind = ? AND scopes.id = ?'

/** The rows that name the keepers of an account's communities, as its home node has them. */
const keepersOf = ({ id }: Person) => home.select(ofAccount, communityKeeper.number, id).join()

/** Closes a page and opens it again. Returns the addresses at which it then signs in. */
const signInsOfStart = async (person: Person) => {
  person.close()
  // The spy calls through, so the page really connects. It sits on the prototype and therefore
  // records the calls of any page open in this process, not just this person's.
  const to = vi.spyOn(Connections.prototype, 'to')
  await person.open()
  // Waits until the start is through, or the addresses would be read before all sign-ins were
  // made.
  await person.ask(core.sync)
  const addresses = to.mock.calls.map(([address]) => address)
  to.mockRestore()
  return new Set(addresses)
}

test('a page signs in only where the person has something, but a removed device and a deleted account end everywhere', async () => {
  const [anna, dora] = await Promise.all([Person.create('Anna', home), Person.create('Dora', strange)])
  const room = await Room.create(dora)
  const joinAddress = await dora.ask(core.createInvite, { ...room, validDays: 1 })
  await dora.ask(core.deleteCommunity, room)
  await expect(anna.ask(core.joinLink, { joinAddress })).rejects.toThrow("doesn't exist or has expired")
  const reopen = () => signInsOfStart(anna)
  // The failed attempt to join has led Anna's page to the strange node, but it mustn't leave a
  // reason to sign in there again.
  expect(await reopen()).toEqual(new Set([home.address]))

  const garden = await Room.create(dora)
  await garden.addMembers(dora, anna)
  expect(await reopen()).toEqual(new Set([home.address, strange.address]))
  const laptop = await anna.onNewDevice()
  await expect.poll(() => laptop.communities()).toHaveLength(1)
  await anna.ask(core.leaveCommunity, garden)
  laptop.close()
  expect(await reopen()).toEqual(new Set([home.address]))

  const profileThere = () => String(strange.select('SELECT profile FROM accounts WHERE id = ?', anna.id))
  // Anna has left the garden, but the strange node still has her profile, which lists her devices.
  // That is why a removal must reach it even though her page no longer signs in there at its
  // start.
  const before = profileThere()
  expect(before).not.toBe('')
  const [, lost] = await anna.ask(core.devices)
  await anna.ask(core.removeDevice, { deviceId: lost?.id ?? '' })
  await expect.poll(profileThere).not.toBe(before)
  await anna.ask(core.deleteAccount, { dataDirectory: '' })
  expect(profileThere()).toBe('')
})

test('a device ends at a node that its person has left, though another one was removed just before', async () => {
  const [anna, dora] = await Promise.all([Person.create('Anna', home), Person.create('Dora', strange)])
  const garden = await Room.create(dora)
  await garden.addMembers(dora, anna)
  const phone = await anna.onNewDevice()
  const tablet = await phone.onNewDevice()
  for (const device of [phone, tablet]) device.close()
  await anna.ask(core.leaveCommunity, garden)
  // Starting afresh leaves the page without a connection to the strange node, so the removals
  // below have to seek it out.
  await signInsOfStart(anna)
  const [, ...lost] = await anna.ask(core.devices)
  // Taken before the spy replaces it, so that the mock can still run the real method, with its own
  // session as this.
  const { visit } = Session.prototype
  // Only the first visit is altered: it does its work and then, before it returns, removes the
  // second device. So the second removal falls into the time when the first is still being passed
  // on. Later visits run the real method.
  const visiting = vi.spyOn(Session.prototype, 'visit').mockImplementationOnce(async function (this: Session, address) {
    await visit.call(this, address)
    await anna.ask(core.removeDevice, { deviceId: lost[1]?.id ?? '' })
  })
  await anna.ask(core.removeDevice, { deviceId: lost[0]?.id ?? '' })
  const devicesThere = () => {
    const [stored] = strange.select('SELECT profile FROM accounts WHERE id = ?', anna.id)
    return activeDevices(decode(KnownProfile, stored as Buffer).profile)
  }
  // Of three devices two were removed, so one is left. If the second removal got lost, the count
  // would stay at 2.
  await expect.poll(devicesThere).toHaveLength(1)
  visiting.mockRestore()
})

test('whoever was removed from the last community at a node no longer signs in there', async () => {
  const [anna, dora] = await Promise.all([Person.create('Anna', home), Person.create('Dora', strange)])
  const room = await Room.create(dora)
  await room.addMembers(dora, anna)
  await dora.ask(core.sync)
  await dora.ask(core.removeMember, { ...room, userId: anna.id, banned: true })
  // The rows are joined as text, so the address can be looked for in them without decoding. It has
  // to be gone before the page starts again.
  await expect.poll(() => keepersOf(anna)).not.toContain(strange.address)
  expect(await signInsOfStart(anna)).toEqual(new Set([home.address]))
})

test('a page that ends before the node has answered notes no unchecked keeper, and loses no conversation', async () => {
  // Holds back the node's reply to the two operations for two seconds, after their changes are
  // stored. The $& puts the replaced statement back behind the delay. The text must match the
  // node's source exactly, since replace changes nothing otherwise and the answer would come at
  // once.
  const late = await TestNode.startAltered((source) =>
    source.replace(
      'return { reply, answer: this.flush(connection) }',
      `if ([${joinInvited.number}, ${startDirect.number}].includes(operation)) await new Promise((go) => setTimeout(go, 2000))
      $&`,
    ),
  )
  // the home of the person whose id comes first keeps a conversation
  const people = await Person.gather(home, 'Anna', 'Anna')
  // Sorts by falling id, so Anna gets the greater one, which makes it likelier that a Dora comes
  // before her.
  const [anna, ben] = people.sort((one, other) => (one.id < other.id ? 1 : -1)) as [Person, Person]
  let dora = await Person.create('Dora', late)
  // Creates Doras until one has a smaller id than Anna, so that the late node is the one to keep
  // their conversation.
  while (dora.id > anna.id) dora = await Person.create('Dora', late)
  const isIn = ({ id }: Person) => late.select(ofAccount, membership.number, id).some((value) => value !== null)
  const endEarly = async (person: Person, entering: Promise<unknown>) => {
    // Closing the page may make this request fail, and an unhandled rejection would fail the test
    // run.
    entering.catch(() => {})
    // Once the membership is stored, the answer is still held back, so the page closes in between:
    // the node knows of the entry, the page doesn't.
    await expect.poll(() => isIn(person)).toBe(true)
    return signInsOfStart(person)
  }

  // Ben was invited: his page hasn't noted the unchecked node as the keeper, and he still has the invitation
  const room = await Room.create(dora)
  await dora.ask(core.invitePerson, { ...room, userId: ben.id, serverAddress: home.address })
  const invitation = async () => (await ben.ask(core.checkInvites))[0]?.id ?? -1
  await expect.poll(invitation).not.toBe(-1)
  const joining = ben.ask(core.joinInvite, { inviteId: await invitation() })
  expect(await endEarly(ben, joining)).toEqual(new Set([home.address]))
  // The invitation is asked for again because it must have survived. This time the page waits for
  // the answer, and Ben ends up with one community, not two.
  await ben.ask(core.joinInvite, { inviteId: await invitation() })
  expect(await ben.communities()).toHaveLength(1)

  // Anna began it herself, and Dora may write there already
  await endEarly(anna, anna.ask(core.messagePeer, { userId: `${dora.id}::${late.address}` }))
  // Unlike Ben, Anna finds the conversation after the restart without asking for it again.
  await expect.poll(() => anna.communities()).toHaveLength(1)
  await late.end()
})

test('a conversation that its node has never created is forgotten at the next start', async () => {
  const anna = await Person.create('Anna', home)
  anna.close()
  // The row is written while the page is closed and names a random id that the strange node has
  // never heard of, as if creating the conversation had failed halfway.
  await home.alter((rows) => rows.put(anna.id, communityKeeper, randomId(), { node: strange.address, former: [] }))
  await anna.open()
  await expect.poll(() => keepersOf(anna)).not.toContain(strange.address)
})

test('a home node can’t have an owner close a community elsewhere by naming other keepers while it is asked', async () => {
  // The altered answer depends on the environment. Without KEEPER a node claims to have the
  // community itself. With it, the node first rewrites the account's keeper row to KEEPER, then
  // sends the page on to NEXT.
  const claims = await TestNode.startAltered((source) =>
    source.replace(
      'node.answer(findKeeper, evenStrangers, (_args, { communityId, community }) => {',
      `node.answer(findKeeper, evenStrangers, (_args, { communityId }, { accountId }) => {
        const { KEEPER, NEXT = '' } = process.env
        const keeper = { node: KEEPER, former: [] }
        if (KEEPER) changes.make(() => rows.put(accountId, kindOf(${communityKeeper.number}), communityId, keeper))
        return { isHere: !KEEPER, address: NEXT, isComing: false }`,
    ),
  )
  // So the liar names the strange node as keeper in its rows, but answers with the address of the
  // other altered node, which confirms the claim.
  const liar = await claims.startAnother({ KEEPER: strange.address, NEXT: claims.address })
  const [anna, dora] = await Promise.all([Person.create('Anna', liar), Person.create('Dora', strange)])
  const room = await Room.create(dora)
  await room.addMembers(dora, anna)
  // Anna has to be the owner, since the test is about what an owner's page can be led to do.
  await dora.ask(core.transferOwnership, { ...room, userId: anna.id })
  await anna.ask(core.sync)
  const { address } = liar
  const isAtClaims = () => String(liar.select(ofAccount, communityKeeper.number, anna.id)).includes(claims.address)
  await liar.alter((rows) => {
    rows.put(anna.id, otherNode, claims.address, { wasHome: true })
    rows.put(anna.id, communityKeeper, room.communityId, { node: address, former: [] })
  })
  // Waits until Anna's page has believed the false answer and noted the new keeper, or the restart
  // below would prove nothing.
  await expect.poll(isAtClaims).toBe(true)
  // whenever a node is back, the page closes what has moved away from it
  await strange.kill()
  await strange.start()
  // There is no event to wait for when nothing should happen, so the page simply gets time in
  // which it could close the community.
  await wait(2000)
  expect(await dora.community(room.communityId)).toBeDefined()
  await Promise.all([liar.end(), claims.end()])
})
