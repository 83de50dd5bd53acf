import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { make } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { noisyPng } from '../../../tests/noisy_png'
import { Stranger } from '../../../tests/stranger'
import { ChannelRight } from '../../model/community'
import { randomId } from '../../model/ids'
import { channelScope, parseScope } from '../../model/kind'
import { followPurpose, followText, profile } from '../../model/rows'
import { digestId } from '../../node/signatures'
import { follow as followRow, lendChannel, mostFollowersOfOne, receive } from './model'

let node: TestNode
let other: TestNode
beforeAll(async () => {
  node = await TestNode.start()
  other = await node.startAnother()
})
afterAll(async () => {
  await other.end()
  await node.end()
})

const announcements = async (owner: Person, name: string) => {
  const room = await Room.create(owner, { name, encrypted: false })
  await owner.ask(core.setChannelKind, { ...room, kind: 'announcement' })
  return room
}

const follow = (person: Person, from: Room, into: Room) =>
  person.ask(core.followChannel, {
    ...from,
    targetCommunityId: into.communityId,
    targetChannelId: into.channelId,
  })

const edit = (person: Person, room: Room, messageId: string, text: string) =>
  person.ask(core.editMessage, { ...room, messageId, text })

test('announcements, with their edits, deletions and pictures, are copied to an encrypted channel at another node while its pages are closed', async () => {
  const [anna, dora] = await Person.gather(node, 'Anna', 'Dora')
  const [ben, cleo] = await Person.gather(other, 'Ben', 'Cleo')
  const news = await announcements(anna, 'News')
  const home = await Room.create(ben, { name: 'Home' })
  await home.addMembers(ben, cleo)
  await news.addMembers(anna, ben, dora)
  await news.say(anna, 'Before anybody followed')
  expect(await ben.ask(core.followTargets, { communityId: news.communityId })).toMatchObject([
    { communityName: 'Home' },
  ])
  await follow(ben, news, home)
  ben.close()

  const messageId = await news.say(anna, `<@${dora.id}> has opened the shed, <@everyone>`)
  await expect
    .poll(() => home.lines(cleo))
    .toMatchObject([{ mentions: [{ name: 'Dora' }], authorName: 'Anna', fromFollowedChannel: true, mentionsMe: false }])
  const [copy] = await home.lines(cleo)
  await cleo.ask(core.sendReply, { ...home, threadId: copy?.id ?? '', text: 'At last' })
  await edit(anna, news, messageId, 'The shed is open')
  await expect.poll(() => home.texts(cleo)).toEqual(['The shed is open'])
  expect(await home.lines(cleo)).toMatchObject([{ replyCount: 1, edited: true }])
  await anna.ask(core.deleteMessage, { ...news, messageId })
  await expect.poll(async () => (await home.lines(cleo))[0]?.withdrawn).toBe(true)

  const picture = noisyPng(30, 30)
  const written = { ...news, text: '', files: [], fallbackText: '', picture }
  await anna.ask(core.sendQueued, { localId: await anna.ask(core.queueMessage, written) })
  const shown = async () => (await home.lines(cleo)).find(({ image }) => image)?.id ?? ''
  await expect.poll(shown).not.toBe('')
  expect(await cleo.ask(core.lineImage, { ...home, messageId: await shown() })).toEqual(picture)

  const { url } = await anna.ask(core.createWebhook, { ...news, name: 'Builds' })
  await fetch(url, { method: 'POST', body: 'Build 7 is done' })
  await expect.poll(async () => (await home.lines(cleo)).at(-1)).toMatchObject({ botKind: 'webhook' })

  await ben.open()
  await ben.ask(core.sync)
  const { following } = await ben.ask(core.follows, { communityId: home.communityId })
  expect(following).toMatchObject([{ title: 'general · News', followedBy: 'Ben' }])
  const followers = async () => (await anna.ask(core.follows, { communityId: news.communityId })).followers
  expect(await followers()).toEqual([{ channelId: news.channelId, count: 1 }])
  await ben.ask(core.unfollow, { ...home, followId: following[0]?.id ?? '' })
  await expect.poll(followers).toEqual([])
})

test('two channels that follow each other copy each post once, and a follow ends when its source is no longer an announcement channel', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const east = await announcements(anna, 'East')
  const west = await announcements(anna, 'West')
  await follow(anna, east, west)
  await follow(anna, west, east)
  await east.say(anna, 'from the east')
  await expect.poll(() => west.texts(anna)).toEqual(['from the east'])
  await west.say(anna, 'from the west')
  await expect.poll(() => east.texts(anna)).toEqual(['from the east', 'from the west'])
  expect(await west.texts(anna)).toEqual(['from the east', 'from the west'])
  await anna.ask(core.setChannelKind, { ...east, kind: 'text' })
  const following = async () => (await anna.ask(core.follows, { communityId: west.communityId })).following
  await expect.poll(following).toMatchObject([{ hasEnded: true }])
  const [ended] = await following()
  await anna.ask(core.unfollow, { ...west, followId: ended?.id ?? '' })
  expect(await following()).toEqual([])
})

test('a follow ends when its source becomes private, even if the person who set it up still sees that', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const news = await announcements(anna, 'News')
  const town = await Room.create(anna, { name: 'Town' })
  await town.addMembers(anna, ben)
  const hide = (deny: number) =>
    anna.ask(core.setChannelOverwrite, { ...news, kind: 'role', targetId: '0', allow: 0, deny })
  const following = async () => (await anna.ask(core.follows, { communityId: town.communityId })).following
  await follow(anna, news, town)
  await hide(ChannelRight.view)
  await news.say(anna, 'for us alone')
  await expect.poll(following).toMatchObject([{ hasEnded: true }])
  // a private channel can be followed on purpose
  await follow(anna, news, town)
  await news.say(anna, 'for all')
  await expect.poll(() => town.texts(ben)).toEqual(['for all'])
})

test('two channels of a community that follow the same source each get their own copy of a picture', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const news = await announcements(anna, 'News')
  const east = await Room.create(anna, { name: 'Home' })
  const channel = { communityId: east.communityId, name: 'board', encrypted: false, roleIds: [] }
  const west = new Room(east.communityId, await anna.ask(core.createChannel, { ...channel, isPrivate: false }))
  await east.addMembers(anna, ben)
  for (const into of [east, west]) await follow(anna, news, into)
  const picture = noisyPng(30, 30)
  const written = { ...news, text: '', files: [], fallbackText: '', picture }
  await anna.ask(core.sendQueued, { localId: await anna.ask(core.queueMessage, written) })
  const shown = async (room: Room) => (await room.lines(ben)).find(({ image }) => image)?.id ?? ''
  for (const room of [east, west]) await expect.poll(() => shown(room)).not.toBe('')
  await anna.ask(core.deleteMessage, { ...east, messageId: await shown(east) })
  expect(await ben.ask(core.lineImage, { ...west, messageId: await shown(west) })).toEqual(picture)
})

test('followers get announcements that are made after the source was restored from a backup', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const [ben, cleo] = await Person.gather(other, 'Ben', 'Cleo')
  const news = await announcements(anna, 'News')
  const [home, late] = [await Room.create(ben, { name: 'Home' }), await Room.create(cleo, { name: 'Late' })]
  await news.addMembers(anna, ben, cleo)
  await follow(ben, news, home)
  await news.say(anna, 'first')
  await expect.poll(() => home.texts(ben)).toEqual(['first'])
  await node.backUp()
  await cleo.ask(core.sync)
  await follow(cleo, news, late)
  for (let i = 0; i < 5; i++) await news.say(anna, `lost ${i}`)
  await expect.poll(async () => (await home.texts(ben)).length).toBe(6)
  await other.kill()
  await node.restore()
  const since = Array.from({ length: 8 }, (_, i) => `since ${i}`)
  for (const text of since) await news.say(anna, text)
  await other.start()
  await expect.poll(async () => (await home.texts(ben).catch(() => [])).slice(6)).toEqual(since)
  const following = async () => (await cleo.ask(core.follows, late)).following
  await expect.poll(following).toMatchObject([{ hasEnded: true }])
})

test('the follows of one account are limited, and end when it leaves the community', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const news = await announcements(anna, 'News')
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...news, validDays: 1 }))
  const registerFollow = () =>
    eve.links.ask(node.address, lendChannel, { ...news, followId: randomId(), secretDigest: randomId() })
  const results = await Promise.allSettled(Array.from({ length: 100 }, registerFollow))
  expect(results.filter(({ status }) => status === 'fulfilled')).toHaveLength(mostFollowersOfOne)
  await expect(registerFollow()).rejects.toThrow("There can't be any more of these.")
  await news.addMembers(anna, ben)
  await follow(ben, news, await Room.create(ben))
  await anna.ask(core.removeMember, { ...news, userId: eve.id, banned: true })
  const followers = async () => (await anna.ask(core.follows, { communityId: news.communityId })).followers
  await expect.poll(followers).toEqual([{ channelId: news.channelId, count: 1 }])
})

test('encrypted channels can’t be followed, and only managers of a channel have it follow others', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const sealed = await Room.create(anna, { name: 'Sealed' })
  await anna.ask(core.setChannelKind, { ...sealed, kind: 'announcement' })
  const open = await announcements(anna, 'Open')
  const own = await Room.create(ben, { name: 'Own' })
  await sealed.addMembers(anna, ben)
  await open.addMembers(anna, ben)
  const refusal = "Only announcement channels that aren't end-to-end encrypted can be followed."
  await expect(follow(ben, sealed, own)).rejects.toThrow(refusal)
  await expect(follow(ben, own, own)).rejects.toThrow('Only announcement channels can be followed.')
  await expect(follow(ben, open, sealed)).rejects.toThrow("You don't have the permission for that.")
})

test('a follow in the name of somebody else is refused, even if a forged profile says that the accounts are one', async () => {
  const anna = await Person.create('Anna', node)
  const eve = await Stranger.create(node.address)
  const communityId = await eve.links.ask(eve.node, core.createCommunity, { name: 'Mine' })
  const made = { communityId, name: 'trap', encrypted: true, isPrivate: false, roleIds: [] }
  const channelId = await eve.links.ask(eve.node, core.createChannel, made)
  await node.alter((rows) => {
    const own = rows.read(communityId, profile, eve.id)
    if (own) rows.put(communityId, profile, anna.id, own)
  })
  const [from, into] = [channelScope(randomId(), randomId()), channelScope(communityId, channelId)]
  const signature = await eve.device.signer.sign(followPurpose, followText(from, into))
  const origin = { ...parseScope(from), messageId: '', followedBy: anna.id, device: eve.device.deviceId, signature }
  const source = { communityId, channelId, address: other.address, secret: randomId(), after: 0, starts: [] }
  const wanted = { ...source, origin: { ...origin, channelId: parseScope(from).channelId ?? '' } }
  const asked = eve.links.ask(eve.node, receive, { followId: randomId(), title: 'x', source: wanted })
  await expect(asked).rejects.toThrow('a follow must be signed by this device')
})

test('somebody who knows only the id of a follow, as every reader does, can’t end it at its source', async () => {
  const [anna, ben] = [await Person.create('Anna', node), await Person.create('Ben', other)]
  const news = await announcements(anna, 'News')
  const home = await Room.create(ben, { name: 'Home' })
  await news.addMembers(anna, ben)
  await follow(ben, news, home)
  const { number } = followRow
  const followId = String(other.select('SELECT id FROM rows WHERE kind = ? ORDER BY born DESC', number)[0])

  const eve = await Stranger.create(node.address)
  const communityId = await eve.links.ask(eve.node, core.createCommunity, { name: 'Mine' })
  const made = { communityId, name: 'trap', encrypted: true, isPrivate: false, roleIds: [] }
  const channelId = await eve.links.ask(eve.node, core.createChannel, made)
  const text = followText(channelScope(news.communityId, news.channelId), channelScope(communityId, channelId))
  const signature = await eve.device.signer.sign(followPurpose, text)
  const origin = {
    communityId: news.communityId,
    channelId: news.channelId,
    messageId: '',
    followedBy: eve.id,
    device: eve.device.deviceId,
    signature,
  }
  const source = { communityId, channelId, address: node.address, secret: randomId(), after: 0, starts: [], origin }
  await eve.links.ask(eve.node, receive, { followId, title: 'x', source })
  await eve.links.ask(eve.node, core.unfollow, { communityId, channelId, followId })
  await news.say(anna, 'Still here')
  await expect.poll(() => home.texts(ben), { timeout: 4000 }).toEqual(['Still here'])
})

test('requests with a wrong secret don’t count towards the limit of a follower', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  const eve = await Stranger.create(paced.address)
  const communityId = await eve.links.ask(eve.node, core.createCommunity, { name: 'News' })
  const made = { communityId, name: 'news', encrypted: false, isPrivate: false, roleIds: [] }
  const channelId = await eve.links.ask(eve.node, core.createChannel, made)
  await eve.links.ask(eve.node, core.setChannelKind, { communityId, channelId, kind: 'announcement' })
  const [followId, secret] = [randomId(), randomId()]
  await eve.links.ask(eve.node, lendChannel, { communityId, channelId, followId, secretDigest: digestId(secret) })
  const ask = async (known: string) =>
    (await fetch(`${paced.address}/follows/${communityId}/${followId}/${known}`)).status
  const guesses = await Promise.all(Array.from({ length: 150 }, () => ask(randomId())))
  expect(new Set(guesses)).toEqual(new Set([410]))
  expect(await ask(secret)).toBe(200)
  await eve.links.disconnect(eve.node)
  await paced.end()
})

test('people who are banned or in a timeout can’t write through a followed channel either', async () => {
  const [anna, eve] = await Person.gather(node, 'Anna', 'Eve')
  const [home, news] = [await Room.create(anna, { encrypted: false }), await announcements(eve, 'News')]
  const { communityId } = home
  await home.addMembers(anna, eve)
  await news.addMembers(eve, anna)
  const role = { name: 'Staff', color: undefined, perms: make(core.PermsView, { send: true, manageMessages: true }) }
  const roleId = await eve.ask(core.saveRole, { ...news, roleId: undefined, ...role })
  await eve.ask(core.setMemberRole, { ...news, userId: anna.id, roleId, given: true })
  await follow(anna, news, home)
  await anna.ask(core.setTimeout, { communityId, userId: eve.id, seconds: 60, reason: '' })
  await news.say(eve, 'In a timeout')
  await news.say(anna, 'One')
  await expect.poll(() => home.texts(anna)).toEqual(['One'])
  await anna.ask(core.removeMember, { communityId, userId: eve.id, banned: true })
  await news.say(eve, 'Banned')
  await news.say(anna, 'Two')
  await expect.poll(() => home.texts(anna)).toEqual(['One', 'Two'])
})

test('a follow goes on when either community moves', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const news = await announcements(anna, 'News')
  const home = await Room.create(anna, { name: 'Home' })
  await follow(anna, news, home)
  await news.say(anna, 'We move')
  await expect.poll(() => home.texts(anna)).toEqual(['We move'])
  await anna.ask(core.moveCommunity, { communityId: news.communityId, serverAddress: other.address })
  await news.say(anna, 'We are there')
  await expect.poll(() => home.texts(anna)).toEqual(['We move', 'We are there'])
  await anna.ask(core.moveCommunity, { communityId: home.communityId, serverAddress: other.address })
  await news.say(anna, 'So are you')
  await expect.poll(() => home.texts(anna)).toEqual(['We move', 'We are there', 'So are you'])
  await anna.ask(core.moveCommunity, { communityId: home.communityId, serverAddress: node.address })
  await news.say(anna, 'And back')
  await expect.poll(async () => (await home.texts(anna)).at(-1)).toBe('And back')
})
