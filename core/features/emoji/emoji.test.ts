/*
 * Tests the emoji, stickers, sounds and icons of communities, and the emoji names made from file
 * names, against one running node that the tests share. Each test that needs a community makes its
 * own people and room, so that their items don't mix. What one person changes reaches another's
 * copy with `core.sync`, so the others sync before they read.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { make } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { noisyPng } from '../../../tests/noisy_png'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('a community has emoji and stickers of its own, made by those who may', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { communityId } = room
  const picture = noisyPng(100, 100)
  const rose = { communityId, kind: 'emoji' as const, name: 'rose', bytes: picture }
  const itemId = await anna.ask(core.addCommunityEmoji, rose)
  // Names have to differ only within a kind, so a sticker may be called rose too, while a second
  // emoji of that name is refused below.
  const stickerId = await anna.ask(core.addCommunityEmoji, { ...rose, kind: 'sticker' })

  await ben.ask(core.sync)
  expect(await ben.ask(core.communityEmojis, room)).toEqual({
    items: [
      { id: itemId, kind: 'emoji', name: 'rose', animated: false },
      { id: stickerId, kind: 'sticker', name: 'rose', animated: false },
    ],
    canManage: false,
    available: true,
    used: [1, 0, 1, 0],
    limits: [50, 50, 50, 50],
  })
  expect(await ben.ask(core.emojiPicture, { communityId, itemId, still: false })).toEqual(picture)
  await ben.ask(core.sendSticker, { ...room, stickerId, text: '' })
  expect(await room.lines(anna)).toMatchObject([{ sticker: { id: stickerId, name: 'rose' } }])

  await expect(ben.ask(core.addCommunityEmoji, { ...rose, name: 'thorn' })).rejects.toThrow("can't manage")
  await expect(anna.ask(core.addCommunityEmoji, rose)).rejects.toThrow('already has one')
  // The name has six characters, so its length would do; it is the space that is refused.
  await expect(anna.ask(core.renameCommunityEmoji, { communityId, itemId, name: 'a rose' })).rejects.toThrow('2 to 32')
  await anna.ask(core.renameCommunityEmoji, { communityId, itemId, name: 'tulip' })
  await anna.ask(core.removeCommunityEmoji, { communityId, itemId: stickerId })
  await ben.ask(core.sync)
  expect((await ben.ask(core.communityEmojis, room)).items).toMatchObject([{ name: 'tulip' }])
  await expect(ben.ask(core.sendSticker, { ...room, stickerId, text: '' })).rejects.toThrow('That sticker was removed.')
})

test('the node takes no emoji that pages would refuse', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const { communityId } = await Room.create(anna)
  // sounds go to the node as they are
  const sound = { communityId, kind: 'sound' as const, name: 'horn' }
  const noSound = new TextEncoder().encode('toot')
  await expect(anna.ask(core.addCommunityEmoji, { ...sound, bytes: noSound })).rejects.toThrow("isn't a sound")
  // One byte more than 1024 KB, which is 1,048,576 bytes.
  const large = new Uint8Array(1024 * 1024 + 1)
  await expect(anna.ask(core.addCommunityEmoji, { ...sound, bytes: large })).rejects.toThrow('at most 1024 KB')
})

test('members see the picture of their community', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { communityId } = room
  const iconOf = async (person: Person) => {
    await person.ask(core.sync)
    return person.ask(core.communityIcon, { communityId })
  }
  // Sets a picture, replaces it and takes it away; `undefined` stands for no picture both when
  // setting and when reading.
  for (const picture of [noisyPng(90, 90), noisyPng(50, 50), undefined]) {
    await anna.ask(core.setCommunityIcon, { communityId, picture })
    expect(await iconOf(ben)).toEqual(picture)
  }
  await expect(ben.ask(core.setCommunityIcon, { communityId, picture: noisyPng(9, 9) })).rejects.toThrow('permission')

  // The loop has left the community without a picture, so it needs one again for the attempt to
  // remove it.
  const picture = noisyPng(20, 20)
  await anna.ask(core.setCommunityIcon, { communityId, picture })
  // Ben needs this permission: without it, his removal below could be refused for that reason and
  // would show nothing about the icon.
  const perms = make(core.PermsView, { manageEmoji: true })
  const roleId = await anna.ask(core.saveRole, { communityId, name: 'Artists', perms })
  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId, given: true })
  await ben.ask(core.sync)
  // the community's picture has the id of the community: somebody who may only remove emoji can't remove it with that
  await ben.ask(core.removeCommunityEmoji, { communityId, itemId: communityId })
  // The removal isn't expected to throw, so the picture has to tell whether it did anything. Cleo
  // joins after it and gets what the node has then.
  const cleo = await Person.create('Cleo', node)
  await room.addMembers(anna, cleo)
  expect(await iconOf(cleo)).toEqual(picture)
})

// The extension goes, and a run of other characters becomes one underscore: the space and bracket
// between Cat and 2 give one, the bracket at the end none. Letters lose their accents, and a name
// without usable letters comes out empty.
test.each([
  ['My Cat (2).png', 'My_Cat_2'],
  ['Frühling.webp', 'Fruhling'],
  ['猫.gif', ''],
])('an emoji from the file %s is called %j', async (fileName, name) => {
  const [anna] = await Person.gather(node, 'Anna')
  expect(await anna.ask(core.emojiNameFromFile, { fileName })).toBe(name)
})
