/*
 * Checks that a community's filters, limits and raid mode hold for ordinary pages and for programs
 * that skip the page's own checks. `Person` acts through a page, while `Stranger` seals and writes
 * its content directly, and messages queued before a rule is set stand in for a page that didn't
 * know it. The tests share one node, but each makes its own people and communities. A page is
 * synced after settings change and before it is expected to follow them, so the order of setting,
 * syncing and writing matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { encode, make } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { shortestMs } from '../../../tests/shortest_ms'
import { Stranger } from '../../../tests/stranger'
import { longestInLink } from '../../model/attached'
import { randomId } from '../../model/ids'
import { Content, longestText, mostTags, textContent } from '../../model/rows'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * Replaces all the filters: fields that are left out go back to their defaults and don't keep what
 * an earlier call set.
 */
const filter = ({ ask }: Person, { communityId }: Room, filters: Partial<core.FiltersView>) =>
  ask(core.setFilters, { communityId, filters: make(core.FiltersView, filters) })

/**
 * Like `filter`, sets every field, so a later call also undoes settings that it doesn't name, such
 * as raid mode.
 */
const protect = ({ ask }: Person, { communityId }: Room, protection: Partial<core.ProtectionView>) =>
  ask(core.setProtection, { communityId, protection: make(core.ProtectionView, protection) })

test('filtered messages that an altered program sends to an encrypted channel are hidden, and notify nobody', async () => {
  const [anna, ben, eve] = await Person.gather(node, 'Anna', 'Ben', 'Eve')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, eve)
  await ben.ask(core.newMessages)
  // queued before the filters were set, and sent afterwards
  const texts = [`Buy GOLD  coins, <@${ben.id}>`, `<@${ben.id}> <@${anna.id}> hello`, 'Golden times, gold-coins']
  const waiting = await Promise.all(texts.map((text) => room.queue(eve, text)))
  await filter(anna, room, { words: ['gold coins'] })
  await protect(anna, room, { mentionsPerMessage: 1 })
  await eve.ask(core.sync)
  // Sent one after another, because the expectations below depend on the order.
  for (const localId of waiting) await eve.ask(core.sendQueued, { localId })

  // The first text matches `gold coins` despite its capitals and double space, and loses its text
  // and mentions. The second has two mentions where one is allowed: it stays readable but mentions
  // nobody. The third shows that neither `Golden` nor a hyphen between the words counts as a
  // match.
  expect(await room.lines(ben)).toMatchObject([
    { hidden: true, text: '', mentionsMe: false, mentions: [] },
    { hidden: false, text: texts[1], mentionsMe: false },
    { hidden: false, text: texts[2] },
  ])
  // The hidden message is missing here, and mentions appear as names.
  expect((await ben.ask(core.newMessages)).map(({ text }) => text)).toEqual(['@Ben @Anna hello', texts[2]])
  // The writer still sees her own message unhidden.
  expect((await room.lines(eve))[0]).toMatchObject({ hidden: false, text: texts[0] })

  // her own page refuses such messages when they are written
  await expect(room.say(eve, 'gold coins!')).rejects.toThrow('filter doesn\'t allow "gold coins"')
  const poll = { ...room, question: 'What to buy?', options: ['Gold coins', 'Silver'], multiple: false }
  await expect(eve.ask(core.sendPoll, poll)).rejects.toThrow('filter doesn\'t allow "gold coins"')
  // This text mentions Ben and Anna, one more than allowed.
  await expect(room.say(eve, texts[1] ?? '')).rejects.toThrow('at most 1 mentions')
  // The owner is exempt, so her message passes although it contains the filtered words.
  await room.say(anna, 'No gold coins here')
  expect((await room.lines(ben)).at(-1)).toMatchObject({ hidden: false })
})

test('attachments, polls and tags of an altered program are filtered and cut like text', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  await filter(anna, room, { words: ['gold'], links: 'none' })
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await eve.resync()
  const file = { fileId: randomId(), key: new Uint8Array(32), digest: new Uint8Array() }
  // 2000 characters. A question and 30 options of this length come to 62,000, far more than one
  // message may show.
  const long = 'x\n'.repeat(1000)
  const link = { address: 'https://example.com', title: long, description: long, siteName: long }
  const poll = { question: long, options: Array.from({ length: 30 }, () => long), multiple: false }
  // Each entry breaks one rule in a different place: a link card, a file name, the title of a GIF,
  // a sticker's name and the label of a voice message.
  const hidden: readonly Partial<Content>[] = [
    { link },
    { files: [{ ...file, name: 'gold.txt', size: 1 }] },
    { gif: { ...file, width: 1, height: 1, title: 'Gold' } },
    { sticker: { id: randomId(), name: 'gold' } },
    { voice: { ...file, durationMs: 1, levels: new Uint8Array(), label: 'https://example.com' } },
  ]
  const tags = Array.from({ length: 100 }, () => 1)
  for (const content of [...hidden, { poll, tags }]) {
    // The text is empty, so only the attachment can be the cause if a message is hidden.
    await eve.write(await eve.seal(room, encode(Content, { ...textContent(''), ...content })))
  }
  const lines = await room.lines(anna)
  // The poll comes last and has no forbidden word or link, so it is shown, though cut.
  expect(lines.map((line) => line.hidden)).toEqual([...hidden.map(() => true), false])
  const { question = '', options = [] } = lines.at(-1)?.poll ?? {}
  // The limit holds for the question and all options together, not for each of them.
  expect([question, ...options.map(({ text }) => text)].join('')).toHaveLength(longestText)
  expect(lines.at(-1)?.tagIds).toHaveLength(mostTags)

  // Without filters the first message can be read again: hiding happens when lines are shown and
  // doesn't alter what is stored. Its card now shows that the title was cut as well.
  await filter(anna, room, {})
  const [card] = await room.lines(anna)
  expect(card?.linkCard?.title).toHaveLength(longestInLink.title)
})

test('messages in several channels count separately, also if an altered program gives them the same id', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  const made = { ...room, name: 'other', encrypted: true, isPrivate: false, roleIds: [] }
  const other = { ...room, channelId: await anna.ask(core.createChannel, made) }
  await protect(anna, room, { perMinute: 1 })
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await eve.resync()
  const id = randomId()
  // Both messages get the same `id`. If the node counted by that alone, it would take the second
  // for a repetition of the first and let it through.
  const write = async (place: typeof other) =>
    eve.write(await eve.seal(place, encode(Content, textContent('Buy')), { id }))
  // Uses up the one message a minute, so the next must fail even though it goes to another
  // channel.
  await write(room)
  await expect(write(other)).rejects.toThrow('allows 1 messages a minute')
})

test('a community can’t freeze the pages of its members by filtered words that nearly fit thousands of times', async () => {
  const [anna, ben, eve] = await Person.gather(node, 'Anna', 'Ben', 'Eve')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, eve)
  // As many words as the node accepts, with lengths from 1 to 60, which is also the longest
  // allowed.
  await filter(anna, room, { words: Array.from({ length: 200 }, (_, i) => 'a'.repeat(1 + (i % 60))) })
  await eve.ask(core.sync)
  // Each word fits the letters at nearly every position, but the run goes on after it, so it is
  // never a whole word. No message is refused, and a matcher has to try them all.
  for (let i = 0; i < 40; i++) await room.say(eve, 'a'.repeat(longestText))
  await ben.ask(core.sync)
  expect((await ben.community(room.communityId))?.unreadCount).toBe(40)
  expect(await shortestMs(() => ben.communities())).toBeLessThan(500)
})

test('links follow the rules of the community, and its own invite links always work', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const [room, other] = [await Room.create(anna), await Room.create(anna)]
  await room.addMembers(anna, ben)
  // Written before there is any rule for links; the end of the test checks that it stays visible.
  const old = await room.say(ben, 'https://example.com/old')
  const inviteTo = ({ communityId }: Room) => anna.ask(core.createInvite, { communityId, validDays: 1 })
  // Ordinary links are allowed here, so what is refused below is refused only for leading to
  // another community.
  await filter(anna, room, { links: 'all', blockInvites: true })
  await ben.ask(core.sync)
  await room.say(ben, await inviteTo(room))
  const elsewhere = 'invite links to other communities'
  await expect(room.say(ben, `Come: ${await inviteTo(other)}`)).rejects.toThrow(elsewhere)
  for (const [{ communityId }, vanity] of [
    [room, 'tulips'],
    [other, 'weeds'],
  ] as const) {
    const listing = { communityId, listed: true, name: vanity, description: '', tags: [], language: '' }
    await anna.ask(core.setListing, listing)
    await anna.ask(core.setShortLink, { communityId, vanity })
  }
  // Lets Ben's page learn the new short link before he posts it.
  await ben.ask(core.sync)
  await room.say(ben, `Come: ${node.address}/join/tulips`)
  // other spellings of the link, and a link beside one that is allowed
  const [own, foreign] = [await inviteTo(room), await inviteTo(other)]
  // A URL parser drops `/./` and reads backslashes as slashes, so these spellings lead to the same
  // place. In the last two, an allowed link stands before or after a foreign one and mustn't cover
  // for it.
  for (const link of [
    `${node.address}/join/weeds`,
    `${node.address}/./join/weeds`,
    `${node.address.replace('//', '\\\\')}/join/weeds`,
    `${node.address}/join/tulips,${node.address}/join/weeds`,
    `${foreign},${own}`,
  ])
    await expect(room.say(ben, `Come: ${link}`), link).rejects.toThrow(elsewhere)
  // Ben has only just joined, so he is still within the three days.
  await filter(anna, room, { links: 'members', linkDays: 3 })
  await ben.ask(core.sync)
  await expect(room.say(ben, 'see https://example.com')).rejects.toThrow('you can post links after 3 days')
  // The rules for links have changed twice since this message, and neither change hides it.
  expect((await room.lines(anna)).find(({ id }) => id === old)).toMatchObject({ hidden: false })
  // Even an empty list is refused, since the owner is checked whatever the filters contain.
  await expect(filter(ben, room, { words: [] })).rejects.toThrow("Only the community's owner")
})

test('in raid mode nobody can join and new members have to wait, even with an altered program', async () => {
  const [anna, ben, eve] = await Person.gather(node, 'Anna', 'Ben', 'Eve')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { communityId } = room
  await protect(anna, room, { alertJoins: 1, alertMinutes: 5 })
  const surge = () => anna.ask(core.joinSurge, { communityId })
  await anna.ask(core.sync)
  // the founder and the new member: two, which is more than `alertJoins`
  expect(await surge()).toEqual({ joinCount: 2, minutes: 5 })
  // Joins up to this moment no longer count, so the warning is gone although the five minutes
  // haven't passed.
  await anna.ask(core.dismissJoinSurge, { communityId })
  expect(await surge()).toBeUndefined()

  // Queued while posting is still allowed, so the refusal below comes when it is sent.
  const waiting = await room.queue(ben, 'let me in')
  await anna.ask(core.setRaidMode, { communityId, raid: true })
  await expect(ben.ask(core.sendQueued, { localId: waiting })).rejects.toThrow('you can post in 10 minutes')
  await expect(room.addMembers(anna, eve)).rejects.toThrow("isn't taking new members")
  // The owner doesn't have to wait in raid mode.
  await room.say(anna, 'Calm down')

  // Syncs first, then reads the pause that the person's own page shows for the first channel. It
  // is undefined if the community is missing, which would fail the checks below.
  const pauseOf = async (person: Person) => {
    await person.ask(core.sync)
    const { communities } = await person.ask(core.communitiesUpdate, { token: '' })
    return communities?.find((one) => one.communityId === communityId)?.channels[0]?.slowModeSeconds
  }
  // Raid mode appears to the new member as slow mode, and to the owner as no pause at all.
  expect(await pauseOf(ben)).toBe(60)
  expect(await pauseOf(anna)).toBe(0)

  // This also ends raid mode, as `raid` isn't named. That is why Ben's waiting message can now be
  // sent; it uses up his one message a minute, and the next is refused.
  await protect(anna, room, { perMinute: 1 })
  await ben.ask(core.sendQueued, { localId: waiting })
  await expect(room.say(ben, 'again')).rejects.toThrow('allows 1 messages a minute; you can send again in ')
  await expect(protect(ben, room, {})).rejects.toThrow("You don't have the permission")
})
