/** Messages are shown by the rights that their authors had when they wrote them. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { make } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { member } from '../../model/rows'
import { dayMs } from '../../model/times'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('messages stay as they were when their authors hand over, lose a role, leave and come back, or are removed', async () => {
  const [anna, ben, cleo, dora] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Dora')
  const room = await Room.create(anna, { encrypted: false })
  const { communityId } = room
  await room.addMembers(anna, ben, cleo, dora)
  // Moves Cleo's joining nine days back, straight in the node's rows, so that she is past the
  // three days that the link filter below asks for.
  await node.alter((rows) => {
    const known = rows.read(communityId, member, cleo.id) ?? expect.fail()
    rows.put(communityId, member, cleo.id, { ...known, joinedAt: known.joinedAt - 9 * dayMs })
  })
  const { perms } = await ben.ask(core.moderation, room)
  // Takes over the rights that Ben's own view reports and adds `manageMessages`, so this right is
  // what the role changes for him.
  const moderators = { communityId, name: 'Moderators', perms: { ...perms, manageMessages: true } }
  const roleId = await anna.ask(core.saveRole, moderators)
  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId, given: true })
  // From here on links need three days of membership and 'gold' is a filtered word. The messages
  // below pass because of what their authors are at that moment: Ben a moderator, Cleo a member
  // for nine days.
  const filters = make(core.FiltersView, { links: 'members', linkDays: 3, words: ['gold'] })
  await anna.ask(core.setFilters, { communityId, filters })
  const { url, botId } = await anna.ask(core.createWebhook, { ...room, name: 'Builds' })

  await room.say(anna, '<@everyone> Welcome')
  await ben.ask(core.sync)
  await room.say(ben, 'Never buy gold')
  await cleo.ask(core.sync)
  await room.say(cleo, 'My pictures: https://example.com')
  expect((await fetch(url, { method: 'POST', body: 'Build 7: https://example.com' })).status).toBe(204)
  const before = await room.lines(dora)
  expect(before).toMatchObject([
    { mentionsEveryone: true, mentionsMe: true },
    { hidden: false, text: 'Never buy gold' },
    { hidden: false },
    { hidden: false, botKind: 'webhook' },
  ])

  // Now each author loses what the messages rested on: the webhook is deleted, Cleo starts again
  // as a new member, Ben loses his role, and Anna is no longer the owner.
  await anna.ask(core.removeBot, { communityId, botId })
  await cleo.ask(core.leaveCommunity, { communityId })
  await room.addMembers(anna, cleo)
  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId, given: false })
  await anna.ask(core.transferOwnership, { communityId, userId: ben.id })
  // Waits until Dora's copy has caught up. Without this the next comparison could pass merely
  // because her page still shows the old state.
  await expect.poll(async () => (await dora.ask(core.moderation, room)).roles.length).toBe(2)
  // Compares whole lines, so a message that became hidden, or a mention of everyone that lost its
  // effect, would fail here.
  expect(await room.lines(dora)).toEqual(before)
  expect(await dora.ask(core.mentions, { limit: 10 })).toMatchObject([{ text: '@everyone Welcome' }])
  await cleo.ask(core.sync)
  // The counterpart: Cleo's new membership has just begun, so the same kind of message that stays
  // visible above is refused when she writes it now.
  await expect(room.say(cleo, 'More: https://example.com')).rejects.toThrow('you can post links after 3 days')
})
