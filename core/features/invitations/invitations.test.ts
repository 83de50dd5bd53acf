/*
 * Tests the ways into conversations and communities: starting a conversation, accepting an
 * invitation and following a link, and what bans, blocks, moves and lost rights do to them. The
 * tests share two nodes, so that people can be at home in different places, and those that need
 * people create their own. Where an invitation is expected, the person syncs before asking for the
 * list.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { make } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { Stranger } from '../../../tests/stranger'
import { randomId } from '../../model/ids'
import { leaveInvitation } from '../../protocol/node_operations'

let node: TestNode
let far: TestNode
beforeAll(async () => {
  node = await TestNode.start()
  far = await node.startAnother()
})
afterAll(async () => {
  // The second node was started through the first, so it ends before it.
  await far.end()
  await node.end()
})

/**
 * The form in which `startConversation` takes people: the account's id, two colons and the address
 * of its home node.
 */
const addressOf = ({ account }: Person) => `${account.id}::${account.serverAddress}`

/** The text channel of a conversation. */
const conversation = async (person: Person, communityId: string) => {
  // If the community or its text channel isn't there yet, the room gets an empty channel id, and
  // nothing fails at this point.
  const channels = (await person.community(communityId))?.channels ?? []
  return new Room(communityId, channels.find(({ isVoice }) => !isVoice)?.channelId ?? '')
}

test.each(['at home on one node', 'of two nodes'])(
  'two people %s who write to each other first end up in one conversation',
  async (where) => {
    const anna = await Person.create('Anna', node)
    // In the second case the two have different home nodes, so both pages have to settle on the
    // same one without having agreed on it.
    const ben = await Person.create('Ben', where === 'of two nodes' ? far : node)
    // Both ask at the same time, so neither can count on an invitation from the other.
    const [{ conversationId }, his] = await Promise.all([
      anna.ask(core.startConversation, { addresses: [addressOf(ben)], name: '' }),
      ben.ask(core.startConversation, { addresses: [addressOf(anna)], name: '' }),
    ])
    // The id is derived from the two people, so equal ids don't yet show that both are at the same
    // node. The messages read in both directions below do.
    expect(his.conversationId).toBe(conversationId)
    const room = await conversation(anna, conversationId)
    await room.say(anna, 'Hello Ben')
    await room.say(ben, 'Hello Anna')
    expect(await room.texts(anna)).toEqual(['Hello Ben', 'Hello Anna'])
    expect(await room.texts(ben)).toEqual(['Hello Ben', 'Hello Anna'])
    expect(await ben.communities()).toMatchObject([
      { kind: 'direct', name: 'Anna', userIds: [anna.id], pendingNames: [] },
    ])
    // Both are members by now, so no invitation may be left over.
    expect(await ben.ask(core.checkInvites)).toEqual([])
  },
)

test('messages to invited people wait until the first one accepts; each reads what is written after they have joined', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const cleo = await Person.create('Cleo', far)
  const addresses = [ben, cleo].map(addressOf)
  const { conversationId } = await anna.ask(core.startConversation, { addresses, name: 'Choir' })
  const room = await conversation(anna, conversationId)
  expect(await anna.community(conversationId)).toMatchObject({ kind: 'group', pendingNames: ['Ben', 'Cleo'] })
  // The error only tells Anna that the message waits. It stays queued, and the loop below finds it
  // at Ben's without her writing it again.
  await expect(room.say(anna, 'who is there?')).rejects.toThrow('it goes by itself when somebody accepts')
  // Ben accepts first, which releases the waiting message. When Cleo follows, Ben's texts are read
  // once more and must still hold it a single time.
  for (const person of [ben, cleo]) {
    await person.ask(core.sync)
    const [invite] = await person.ask(core.checkInvites)
    expect(invite).toMatchObject({
      inviterId: anna.id,
      inviterName: 'Anna',
      kind: 'group',
      serverAddress: node.address,
    })
    expect(await person.ask(core.joinInvite, { inviteId: invite?.id ?? 0 })).toBe(conversationId)
    expect(await person.ask(core.checkInvites)).toEqual([])
    // Polled, because Anna's page sends the message by itself some time after somebody has joined.
    await expect.poll(() => room.texts(ben)).toEqual(['who is there?'])
    await expect.poll(async () => (await person.community(conversationId))?.name).toBe('Choir')
  }
  await room.say(cleo, 'now we are three')
  expect(await room.texts(ben)).toEqual(['who is there?', 'now we are three'])
  // A group counts as `direct` as well, since only communities don't.
  expect(await ben.ask(core.newMessages)).toMatchObject([
    { text: 'who is there?' },
    { communityName: 'Choir', direct: true },
  ])
  // another node's community is there after a restart too
  cleo.close()
  await cleo.open()
  // Cleo joined after "who is there?" had been sent, so she has only what came later, before the
  // restart as after it.
  expect(await room.texts(cleo)).toEqual(['now we are three'])
  expect(await anna.community(conversationId)).toMatchObject({ memberCount: 3, pendingNames: [] })
  // the group's name is encrypted, and a device that is added later gets it too
  expect(node.files).not.toContain('Choir')
  const phone = await ben.onNewDevice()
  await expect.poll(async () => (await phone.community(conversationId))?.name).toBe('Choir')
})

test('a link lets people in until it is over, and a ban keeps them out', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await expect(ben.ask(core.joinLink, { joinAddress: 'https://example.org' })).rejects.toThrow("isn't a Velwyn invite")
  // This address has the right form, but Anna's account id stands where the code of a link
  // belongs, so it leads to no invitation.
  await expect(ben.ask(core.joinLink, { joinAddress: `${node.address}/join#${anna.id}` })).rejects.toThrow(
    "this invite link doesn't exist or has expired",
  )
  await room.addMembers(anna, ben)
  await anna.ask(core.sync)
  expect(await anna.ask(core.membersUpdate, { ...room, token: '' })).toMatchObject({
    members: [
      { name: 'Anna', rankLabel: 'Owner', isSelf: true },
      { name: 'Ben', canBan: true },
    ],
  })
  // Made while Ben is still a member. Once he is removed, his own link must not bring him back.
  const ownLink = { joinAddress: await ben.ask(core.createInvite, { ...room, validDays: 7 }) }
  await anna.ask(core.removeMember, { ...room, userId: ben.id, banned: false })
  await expect(ben.ask(core.joinLink, ownLink)).rejects.toThrow("doesn't exist or has expired")
  // Removed without a ban, Ben can be added again. After the removal with `banned: true` below,
  // the same call is refused.
  await room.addMembers(anna, ben)
  await anna.ask(core.removeMember, { ...room, userId: ben.id, banned: true })
  await expect(room.addMembers(anna, ben)).rejects.toThrow('You are banned from this community.')
  expect(await anna.ask(core.bans, room)).toMatchObject([{ memberId: ben.id, name: 'Ben', bannedBy: 'Anna' }])
  // Lifting the ban a second time doesn't fail, but changes nothing, so the log has one entry for
  // it and not two.
  for (let i = 0; i < 2; i++) await anna.ask(core.unban, { ...room, userId: ben.id })
  const { entries } = await anna.ask(core.moderationLog, { ...room, offset: 0, pageSize: 100 })
  expect(entries.filter(({ action }) => action === 'unban')).toHaveLength(1)
  await room.addMembers(anna, ben)
  // An owner can't leave while others are in the community. Anna hands it to Ben first, and then
  // he is the one who can delete it.
  await expect(anna.ask(core.leaveCommunity, room)).rejects.toThrow('You own communities other people are in: Garden.')
  await anna.ask(core.transferOwnership, { ...room, userId: ben.id })
  await anna.ask(core.leaveCommunity, room)
  expect(await anna.communities()).toEqual([])
  await ben.ask(core.deleteCommunity, room)
  expect(await ben.communities()).toEqual([])
})

test('a link lets nobody in any more when its maker has lost the right to invite people', async () => {
  const [anna, ben, cleo, dora] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Dora')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const [hers, his] = await Promise.all(
    [anna, ben].map((one) => one.ask(core.createInvite, { ...room, validDays: 30 })),
  )
  // Shows that Ben's link works before the role is changed, so that the later refusal comes from
  // the change.
  await cleo.ask(core.joinLink, { joinAddress: his ?? '' })
  const perms = make(core.PermsView, { send: true })
  // Only `send` is granted here, so Ben, an ordinary member, may no longer invite people. Anna's
  // link still lets Dora in, as she owns the community.
  await anna.ask(core.saveRole, { ...room, roleId: 0, name: '', color: undefined, perms })
  await expect(dora.ask(core.joinLink, { joinAddress: his ?? '' })).rejects.toThrow("doesn't exist or has expired")
  expect(await dora.ask(core.joinLink, { joinAddress: hers ?? '' })).toBe(room.communityId)
})

test('an invitation still works when the community has moved, or didn’t take new members for a while', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const { communityId } = await Room.create(anna)
  // Both invitations are sent before anything changes, so they name the first node and a community
  // that takes members.
  for (const { id: userId } of [ben, cleo])
    await anna.ask(core.invitePerson, { communityId, userId, serverAddress: node.address })
  // Reads the list anew each time, so a second call for the same person works only if the failed
  // first one has left the invitation in place.
  const join = async (person: Person) => {
    await person.ask(core.sync)
    const [invite] = await person.ask(core.checkInvites)
    return person.ask(core.joinInvite, { inviteId: invite?.id ?? -1 })
  }
  await anna.ask(core.setRaidMode, { communityId, raid: true })
  await expect(join(ben)).rejects.toThrow('try again later')
  await anna.ask(core.setRaidMode, { communityId, raid: false })
  expect(await join(ben)).toBe(communityId)
  await anna.ask(core.moveCommunity, { communityId, serverAddress: far.address })
  // Cleo's invitation still names the former node. She has to get into the community at its new
  // one, under the same id.
  expect(await join(cleo)).toBe(communityId)
})

// What protects Ben's invitation differs: in the first case his account is older than those of the
// strangers, in the second it is newer, but he shares a community with Anna.
test.each([
  ['new accounts can’t push out the invitations of others', false],
  ['old accounts can’t push out those of people in a common community', true],
])('somebody with many %s', async (_what, areOlder) => {
  const anna = await Person.create('Anna', node)
  // Eleven strangers with ten invitations each make 110, more than the 100 that the list holds.
  const create = () => Promise.all(Array.from({ length: 11 }, () => Stranger.create(node.address)))
  const older = areOlder ? await create() : []
  for (const eve of older) await eve.resync()
  const ben = await Person.create('Ben', node)
  if (areOlder) await (await Room.create(anna)).addMembers(anna, ben)
  await ben.ask(core.startConversation, { addresses: [addressOf(anna)], name: 'Choir' })
  const junk = { accountId: anna.id, kind: 'group', node: far.address, present: '', serverReads: false } as const
  // In the first case the strangers are created only here, after Ben and his invitation.
  for (const eve of areOlder ? older : await create()) {
    // Each invitation gets a random community id, so that none replaces another.
    for (let k = 0; k < 10; k++)
      await eve.links.ask(node.address, leaveInvitation, { ...junk, communityId: randomId() })
    await eve.links.disconnect(node.address)
  }
  await anna.ask(core.sync)
  const invites = await anna.ask(core.checkInvites)
  // With Ben's there were 111 invitations. The list is cut to 100, and his has to be among those
  // that stay.
  expect(invites).toHaveLength(100)
  expect(invites.some(({ inviterId }) => inviterId === ben.id)).toBe(true)
})

test('an invitation that a stranger sent first gives way to the real one', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  // Cleo joins Anna's community, in which Ben is too, while Eve has nothing in common with him.
  const [eve, cleo] = [await Stranger.create(node.address), await Stranger.create(node.address)]
  await cleo.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  // All three invitations below are for the same community id and differ only in sender and node.
  const forged = {
    accountId: ben.id,
    communityId: randomId(),
    kind: 'community',
    present: '',
    serverReads: false,
  } as const
  // Eve sends before and after Cleo: Cleo's invitation has to replace an earlier one, and must not
  // be replaced by a later one.
  for (const [by, address] of [
    [eve, 'https://evil.example'],
    [cleo, far.address],
    [eve, 'https://evil.example'],
  ] as const)
    await by.links.ask(node.address, leaveInvitation, { ...forged, node: address })
  await ben.ask(core.sync)
  expect(await ben.ask(core.checkInvites)).toMatchObject([{ inviterId: cleo.id, serverAddress: far.address }])
})

test('blocked people can neither invite nor notify', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await ben.ask(core.startConversation, { addresses: [addressOf(anna)], name: 'Buy my seeds' })
  await anna.ask(core.sync)
  // The invitation arrives before the block, so the empty list further down shows that blocking
  // also hides what is already there.
  expect(await anna.ask(core.checkInvites)).toHaveLength(1)
  await anna.ask(core.setBlocked, { userId: ben.id, blocked: true })
  await room.say(ben, 'psst')
  expect(await room.channel(anna)).toMatchObject({ unreadCount: 0 })
  // Would bring Anna a second invitation, to a conversation of two, if she hadn't blocked Ben.
  await ben.ask(core.messageMember, { ...room, userId: anna.id })
  await anna.ask(core.sync)
  expect(await anna.ask(core.checkInvites)).toEqual([])
  expect(await anna.ask(core.blockedIds)).toEqual([ben.id])
})

test('an invite link opened in a browser says how to join, in its language and without scripts', async () => {
  // Asks for Austrian German, for which the page in plain `de` has to be chosen.
  const page = await fetch(`${node.address}/join`, { headers: { 'Accept-Language': 'de-AT, en;q=0.5' } })
  expect(page.headers.get('Content-Security-Policy')).toContain("default-src 'none'")
  const text = await page.text()
  expect(text).toContain('<html lang="de">')
  expect(text).toContain('Du bist zu Velwyn eingeladen')

  // The path has to match in full, so `/joined` isn't found, and a known path with the wrong
  // method gives 405 instead of 404.
  const others = [fetch(`${node.address}/joined`), fetch(`${node.address}/join`, { method: 'POST', body: 'x' })]
  expect((await Promise.all(others)).map(({ status }) => status)).toEqual([404, 405])
})
