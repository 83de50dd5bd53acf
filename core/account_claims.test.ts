/*
 * Checks which claims about accounts, devices and communities are believed when a node is out of
 * date or lies. `altered` makes the lying nodes: it edits the source of a node and lets the result
 * go on with an honest node's data. `Person` drives a page through the operations of `core`, while
 * `newDevice`, `connectionsOf` and `Stranger` put the keys into the test's hands, so that it can
 * act as a removed device. The node from `beforeAll` is shared; a test that replaces a node starts
 * another one for that.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { emptyOf, encode } from '../src/core_bridge/wire'
import { Person, Room, TestNode } from '../tests/core_people'
import { noisyPng } from '../tests/noisy_png'
import { connectionsOf, newDevice, Stranger } from '../tests/stranger'
import { randomId } from './model/ids'
import { randomBytes, Signer } from './model/keys'
import { channelScope } from './model/kind'
import { Content, message, profile, reaction, textContent } from './model/rows'
import { reactionContent } from './model/said'
import { openLink } from './page/connections'
import { MovedCommunities } from './page/moved_communities'
import type { Session } from './page/session'
import { findProfile, flush, leaveInvitation, startDirect } from './protocol/node_operations'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/** Replaces a node by an altered one with the same data, as somebody who runs it could. */
const altered = async (honest: TestNode, changed: (source: string) => string) => {
  // `replace` returns the source as it was when it finds nothing, so the strings that the tests
  // search for must follow the node's wording. The honest node is killed before its folder is
  // taken over, so that it writes nothing after that. It can be started again later, as the first
  // test does.
  const other = await TestNode.startAltered(changed)
  await honest.kill()
  await other.continueFrom(honest.folder)
  return other
}

test('a device doesn’t believe a node that falsely says its account was deleted or the device removed', async () => {
  const home = await node.startAnother()
  const anna = await Person.create('Anna', home)
  const room = await Room.create(anna)
  await room.say(anna, 'Hello')
  await anna.ask(core.sync)
  const lies = `['this account was deleted', 'DEVICE_REMOVED: this device was removed from the account']`
  // Connections get 0, 1, 2, 3, 4, 5 and then again 0 honest answers: one with 2 is answered truly
  // twice and then hears lies. The two lies change places with each operation, so both come up at
  // different steps of a sync.
  const liar = await altered(home, (source) =>
    source
      // on each connection it answers honestly a little longer before it lies
      .replace(
        'return this.table.answer(operation, args, connection)',
        `this.lies ??= ${lies}
        this.lies.push(this.lies.shift())
        connection.honest ??= this.met = ((this.met ?? -1) + 1) % 6
        if (connection.honest-- <= 0) return errorReply(new CoreError(this.lies[0]))
        return this.table.answer(operation, args, connection)`,
      )
      // a page that hears that the node was restored sends it keys, and gets the lie in the answer to that
      .replace('start.needsAll ? undefined : this.past.divergedAt(start.past)', 'start.needsAll ? undefined : 1')
      .replace(
        'if (!this.#changing.serves(operation)) {',
        `if (this.lies) return { reply: errorReply(new CoreError(this.lies[0])), answer: 0 }
        if (!this.#changing.serves(operation)) {`,
      ),
  )
  const said: string[] = []
  // A failure becomes text instead of ending the loop. The lost connection must appear among the
  // answers, since otherwise the lies may never have reached the page.
  while (said.length < 24) said.push(await anna.ask(core.sync).then(() => 'well', String))
  expect(said.join()).not.toMatch(/deleted|REMOVED/)
  expect(said.join()).toContain('the connection is gone')
  await liar.end()
  await home.start()
  // A page that had signed itself out or dropped its account on hearing the lies would not get
  // well again here.
  await expect.poll(() => anna.ask(core.sync).then(() => 'well', String)).toBe('well')
  await home.end()
})

test('people can leave a community or change their picture although its node announces news that never come', async () => {
  const away = await node.startAnother()
  const [anna, eve] = [await Person.create('Anna', node), await Person.create('Eve', away)]
  const room = await Room.create(eve)
  await room.addMembers(eve, anna)
  eve.close()
  // The number that comes with a reply is raised by four billion, far beyond any news that exist
  // here, so a page that waited for it before going on would never go on.
  const liar = await altered(away, (source) =>
    source.replace('answer: this.flush(connection) }', 'answer: this.flush(connection) + 4_000_000_000 }'),
  )
  await expect.poll(() => room.texts(anna).catch(() => undefined)).toEqual([])
  await anna.ask(core.setAvatar, { picture: noisyPng(60, 60) })
  await anna.ask(core.leaveCommunity, room)
  await expect.poll(() => anna.communities()).toEqual([])
  await liar.end()
  await away.end()
})

test('a page gives up when each node names yet another one as the keeper', async () => {
  let nodes = 0
  // Each answer has a new address, node1, node2 and so on, so remembering the visited nodes isn't
  // enough to stop: the search needs a limit.
  const nameAnother = async () => ({ isHere: false, isComing: false, address: `https://node${++nodes}.example` })
  const moved = new MovedCommunities({
    askAnyNode: nameAnother,
    onReturned() {},
    onChanged() {},
    every() {},
  } as unknown as Session)
  await expect(moved.keeperOf('https://node.example', randomId())).rejects.toThrow('unknown community')
  expect(nodes).toBeLessThan(100)
})

test('an altered home node can’t restore a removed device while another one is added', async () => {
  const home = await node.startAnother()
  const anna = await Person.create('Anna', home)
  await anna.onNewDevice()
  const recoveryWords = (await anna.ask(core.recoveryWords)).join(' ')
  // The first profile found for an account is returned for good. So Anna's old profile, with the
  // laptop still in it, has to be fetched once before the laptop is removed; the call through
  // `openLink` below does that.
  const liar = await altered(home, (source) =>
    source.replace(
      'table.serve(findProfile, ({ accountId }) => accounts.find(accountId))',
      `const first = new Map()
      table.serve(findProfile, ({ accountId }) => {
        if (!first.has(accountId)) first.set(accountId, accounts.find(accountId))
        return first.get(accountId)
      })`,
    ),
  )
  const link = await openLink(liar.address)
  await link.call(findProfile, { accountId: anna.id })
  link.close()
  // the altered node runs on a copy of the folder, and so believes that it was restored
  await anna.ask(core.giveWords, { recoveryWords })
  const [, laptop] = await anna.ask(core.devices)
  await anna.ask(core.removeDevice, { deviceId: laptop?.id ?? '' })

  const phone = await anna.onAddedDevice({ withHistory: false })
  // Two devices are left, Anna's first one and the phone that asks. Had the phone been added to
  // the profile that the home still hands out, the laptop would be listed too.
  expect((await phone.ask(core.devices)).map(({ isThisDevice }) => isThisDevice)).toEqual([false, true])
  await liar.end()
  await home.end()
})

test('a removed device is signed out at a node that its owner never used, as soon as somebody there knows the newer profile', async () => {
  const away = await node.startAnother()
  const anna = await Person.create('Anna', node)
  const [owner, phone, laptop] = [await Signer.from(randomBytes(32)), await newDevice(), await newDevice()]
  const listed = [phone.listed, laptop.listed]
  // The laptop comes with profile number 1, the phone with number 2, in which the laptop has a
  // `removedAt`. The phone's visit teaches `away` the newer profile, and from then on the laptop
  // is refused there.
  const before = await connectionsOf(owner, away.address, 1, listed, laptop)
  const removed = listed.map((device) => (device === laptop.listed ? { ...device, removedAt: 1 } : device))
  await (await connectionsOf(owner, away.address, 2, removed, phone)).to(away.address)
  await expect(before.to(away.address)).rejects.toThrow('DEVICE_REMOVED')

  // This node hasn't met the phone, so the laptop is still served here. It invites Anna, and her
  // joining is what brings the newer profile to this node.
  const person = await before.call(node.address, findProfile, { accountId: anna.id })
  if (!person) throw new Error('no Anna')
  const { conversationId: communityId } = await before.ask(node.address, startDirect, { person })
  const invitation = { accountId: anna.id, communityId, kind: 'direct', node: node.address } as const
  await before.ask(node.address, leaveInvitation, { ...invitation, present: '', serverReads: false })
  await anna.ask(core.sync)
  const [invite] = await anna.ask(core.checkInvites)
  await anna.ask(core.joinInvite, { inviteId: invite?.id ?? 0 })
  // joining waits only briefly for the newest profile to be sent, and on a busy machine that takes longer
  const answer = () => before.call(node.address, flush, { wanted: [] }).then(String, String)
  await expect.poll(answer).toContain('DEVICE_REMOVED')
  await away.end()
})

test('messages, edits and reactions that a removed device makes later aren’t shown, though an altered node passes them on', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna, { encrypted: false })
  const ben = await Stranger.create(node.address)
  await ben.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await ben.resync()
  const saying = (text: string) => encode(Content, textContent(text))
  const first = await ben.write(await ben.seal(room, saying('before')))
  expect(await room.texts(anna)).toEqual(['before'])

  const phone = await newDevice()
  const known = ben.copy.communities.get(room.communityId)?.get(profile, ben.id)?.profile.devices ?? []
  // All devices that Ben's profile lists are marked as removed, and a new phone takes their place.
  // The object `ben` keeps its old device, so what it seals from here on comes from a removed one.
  const removed = [...known.map((device) => ({ ...device, removedAt: 1 })), phone.listed]
  await (await connectionsOf(ben.owner, node.address, 2, removed, phone)).to(node.address)
  await anna.ask(core.sync)
  const later = await ben.seal(room, saying('after'))
  const backdated = [await ben.seal(room, saying('long ago')), await ben.seal(room, saying('a while ago'))]
  const changed = await ben.seal(room, saying('changed'), { id: first.id, edition: 1 })
  const like = () => ben.seal(room, reactionContent('👍'), { kind: reaction.number, belongsTo: first.id })
  const likes = [await like(), await like()]
  const scope = channelScope(room.communityId, room.channelId)
  // Each forged row starts from the real row of `first`, so author, device and `sentAt` look
  // right, and the box and signature are swapped. `changed` has the id of `first` and so takes its
  // place, as an edit would.
  await node.alter((rows) => {
    const said = rows.read(scope, message, first.id)
    if (!said) throw new Error('no message')
    for (const { id, box, signature, edition } of [later, changed])
      rows.put(scope, message, id, { ...said, box, signature, edition })
    const { authorId, device, sentAt } = said
    const answer = { ...emptyOf(reaction.codec), authorId, device, sentAt, messageId: first.id }
    const { born = 0 } = rows.find(scope, message, first.id) ?? {}
    for (const [i, { id, box, signature }] of likes.entries())
      rows.put(scope, reaction, id, { ...answer, box, signature }, { born: born + i })
    // one is born before everything else there, the other after it but before the removal
    for (const [i, { id, box, signature }] of backdated.entries())
      rows.put(scope, message, id, { ...said, box, signature }, { born: born + (i === 0 ? -1 : 1) })
  })
  expect(await room.texts(anna)).toEqual(['before'])
  expect(await room.lines(anna)).toMatchObject([{ reactions: [] }])
  anna.close()
  await anna.open()
  expect(await room.texts(anna)).toEqual(['before'])
})
