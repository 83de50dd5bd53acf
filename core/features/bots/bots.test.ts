/*
 * Runs bots from end to end on one node that all tests share, through the operations that people
 * call. Each test creates its own people and communities, so the bots of one don't meet those of
 * another. Bots work after the message that woke them was sent, so their effects are polled for,
 * while refusals of an operation are expected directly. Where a wait would be long, a test sets
 * the stored time of the waiting rows to the past with `node.alter`.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { emptyOf, encode, make } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { Stranger } from '../../../tests/stranger'
import { randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { Content, followPurpose, followText, message, textContent } from '../../model/rows'
import { digestId } from '../../node/signatures'
import { Posts, receive } from '../follows/model'
import { templates } from './language/templates'
import { memoryScope, mostBots, mostReminders, mostWaitingRuns, pending } from './model'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/** Adds a bot to the room's community and switches it on. */
const addRunningBot = async (owner: Person, { communityId }: Room, rules: string) => {
  // Every set of rules begins with a name and a description, so the tests pass only what follows
  // these.
  const whole = `name "Robo"\nabout ""\n${rules}`
  const botId = await owner.ask(core.createNodeBot, { communityId, rules: whole })
  // Creating takes any rules, even empty ones. This second step switches the bot on, and refuses
  // rules that can't run.
  await owner.ask(core.saveBot, { communityId, botId, rules: whole, running: true })
  return botId
}

/**
 * Spreading undefined gives an empty object, so with an unknown id the `rules` are missing instead
 * of the lookup throwing.
 */
const templateNamed = (id: string) => ({ ...templates.find((template) => template.id === id) })

/**
 * Anna creates the room and so is its owner, while Ben is a plain member. The channel is
 * unencrypted by default, so that a bot can read it without the owner's consent.
 */
const meet = async ({ encrypted } = { encrypted: false }) => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna, { encrypted })
  await room.addMembers(anna, ben)
  return { anna, ben, room }
}

test('a bot answers commands and buttons, stores values, and ignores other bots', async () => {
  const { anna, ben, room } = await meet()
  await addRunningBot(
    anna,
    room,
    `when a message is posted
  add 1 to the member's messages
when /count is used followed by "word" described as "Counts"
  reply "{user.name} {args2}: {member.messages} {community.messages}" with buttons "Again"
when the button "Again" is pressed
  send "{user} pressed"`,
  )
  await room.say(ben, 'hello')
  await room.say(anna, 'hello')
  await room.say(anna, '/count a  b <@everyone>')
  // Anna's count is 2 because her "hello" and the command itself are both posted messages, and
  // Ben's is counted apart. `{args2}` begins at the second word, and the mention of everyone comes
  // back as plain text. Nobody set the community's value, so it is 0.
  await expect.poll(() => room.texts(anna)).toContain('Anna b @everyone: 2 0')
  const answer = (await room.lines(anna)).at(-1)
  expect(answer).toMatchObject({
    authorName: 'Robo',
    botKind: 'node',
    buttons: [{ id: 'Again', label: 'Again' }],
    reply: { authorName: 'Anna' },
  })
  const press = { ...room, messageId: answer?.id ?? '' }
  // The message shows no such button, so this press must have no effect.
  await ben.ask(core.pressButton, { ...press, buttonId: 'Never shown' })
  await ben.ask(core.pressButton, { ...press, buttonId: 'Again' })
  // Three messages of people, the answer to the command, and one answer to a press. Had the first
  // press counted too, there could be a sixth.
  await expect.poll(() => room.texts(anna)).toHaveLength(5)
  // `{user}` gives a mention, whereas `{user.name}` above gave the bare name.
  expect((await room.texts(anna)).at(-1)).toBe(`<@${ben.id}> pressed`)
  // The list is built from the rules: the text after "followed by" becomes `args`.
  expect(await ben.ask(core.botCommands, room)).toEqual([
    { name: 'count', args: 'word', description: 'Counts', botName: 'Robo' },
  ])
  // The bot is a member as well, beside Anna and Ben.
  expect((await ben.community(room.communityId))?.memberCount).toBe(3)
})

test('a bot takes no orders from a followed channel, whose node can name anybody as their author', async () => {
  const { anna, room } = await meet()
  const { communityId, channelId } = room
  await addRunningBot(anna, room, 'when /open is used\n  reply "The door is open, {user.name}"')
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { communityId, validDays: 1 }))
  // Eve gets the right to manage channels, so that her request to follow one into this room isn't
  // refused for lack of it.
  const perms = make(core.PermsView, { manageChannels: true })
  const gardeners = { communityId, roleId: undefined, name: 'Gardeners', perms, color: undefined }
  const roleId = await anna.ask(core.saveRole, gardeners)
  await anna.ask(core.setMemberRole, { communityId, userId: eve.id, roleId, given: true })

  const box = encode(Content, textContent('/open'))
  // The post names Anna, the owner, as its author, though she never wrote it.
  const post = { ...emptyOf(message.codec), id: randomId(), authorId: anna.id, box, edition: 1, botKind: '' as const }
  const answer = encode(Posts, { ...emptyOf(Posts), upTo: 1, posts: [post] })
  // Plays the node of the followed channel: it gives the same posts to whatever request comes.
  // Port 0 lets the system choose a free one, which the address below reads back.
  const server = createServer((_request, response) => response.end(answer)).listen(0, '127.0.0.1')
  // Before this event the server has no address yet, and reading its port would fail.
  await once(server, 'listening')
  const from = { communityId: randomId(), channelId: randomId() }
  // What Eve signs contains both ends, the channel that is followed and the one that receives the
  // posts.
  const text = followText(channelScope(from.communityId, from.channelId), channelScope(communityId, channelId))
  const signature = await eve.device.signer.sign(followPurpose, text)
  const source = {
    communityId,
    channelId,
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    origin: { ...from, messageId: '', followedBy: eve.id, device: eve.device.deviceId, signature },
    secret: randomId(),
    after: 0,
    starts: [],
  }
  const followId = randomId()
  await eve.links.ask(eve.node, receive, { followId, title: 'News', source })
  // The id of the stored copy is derived from the follow and the post, so the row can be looked up
  // without knowing the channel's contents.
  const copies = () => node.select('SELECT count(*) FROM rows WHERE id = ?', digestId(`${followId} ${post.id}`))
  // The copy has to be there before Anna writes, or the test would pass without the bot ever
  // having met it.
  await expect.poll(copies).toEqual([1])
  server.close()
  // the bot answers in order: if it had obeyed the copy, that answer would be the first
  await room.say(anna, '/open')
  await expect.poll(() => room.texts(anna)).toEqual(['/open', 'The door is open, Anna'])
})

test('in a forum a bot answers a post in its thread', async () => {
  const { anna, ben, room } = await meet()
  await addRunningBot(anna, room, 'when a message is posted\n  reply "Thanks"')
  await anna.ask(core.setChannelKind, { ...room, kind: 'forum' })
  await ben.ask(core.postForumThread, { ...room, title: 'An idea', text: 'Two doors', tagIds: [] })
  const posts = () => ben.ask(core.forumPosts, { ...room, tagId: undefined, query: '' })
  // The answer counts as a reply in Ben's thread. Had the bot posted to the forum itself, the list
  // would have a second entry.
  await expect.poll(posts).toMatchObject([{ title: 'An idea', replies: 1 }])
})

test('a bot has a limited number of runs that wait, carries out all of them, and leaves nothing of them', async () => {
  const { anna, ben, room } = await meet()
  // The same rule 60 times, so one message starts 60 runs, and each waits for an hour before it
  // adds 1.
  const waits = "when a message is posted\n  wait 3600 seconds\n  add 1 to the community's runs\n".repeat(60)
  const botId = await addRunningBot(anna, room, `${waits}when /runs is used\n  reply "{community.runs}"`)
  const scope = memoryScope(botId)
  // Counts the rows in the database itself, since no operation used here shows the runs that wait.
  const countStored = () =>
    node.select(
      'SELECT count(*) FROM rows JOIN scopes ON scope = number WHERE scopes.id = ? AND kind = ?',
      scope,
      pending.number,
    )
  // 20 messages with 60 runs each ask for 1200, more than may wait. What is beyond the limit must
  // not be stored.
  for (let i = 0; i < 20; i++) await room.say(ben, 'hello')
  await expect.poll(countStored).toEqual([mostWaitingRuns])
  await node.alter((rows) => {
    // A due time of 1 is long past, so all runs are due without the hour of waiting.
    for (const [id, later] of rows.list(scope, pending)) rows.put(scope, pending, id, { ...later, at: 1 })
  })
  await expect.poll(countStored).toEqual([0])
  await room.say(ben, '/runs')
  // Each run adds 1, so the sum equals the limit only if none was lost or done twice. The command
  // is a posted message too, but the runs it starts still wait and add nothing yet.
  await expect.poll(async () => (await room.texts(ben)).at(-1)).toBe(String(mostWaitingRuns))
})

test('a reminder is sent, even if it became due while the node was off', async () => {
  const { anna, ben, room } = await meet()
  const { rules = '' } = templateNamed('reminders')
  const botId = await anna.ask(core.createNodeBot, { communityId: room.communityId, rules })
  await anna.ask(core.saveBot, { communityId: room.communityId, botId, rules, running: true })
  await room.say(ben, '/remind 30 Check the oven')
  // The reaction shows that the bot has dealt with the command. Changing the due times earlier
  // might find no row to change.
  await expect.poll(async () => (await room.lines(ben)).at(-1)?.reactions).toMatchObject([{ emoji: '⏰' }])
  await node.alter((rows) => {
    const scope = memoryScope(botId)
    for (const [id, later] of rows.list(scope, pending)) rows.put(scope, pending, id, { ...later, at: 1 })
  })
  const conversation = async () => (await ben.communities()).find(({ kind }) => kind === 'direct')
  // The bot opens a direct conversation for the reminder, which bears the name from the template.
  await expect.poll(conversation).toMatchObject({ name: 'Reminders' })
  const { communityId = '', channels = [] } = (await conversation()) ?? {}
  const direct = new Room(communityId, channels[0]?.channelId ?? '')
  await expect.poll(() => direct.texts(ben)).toEqual(['Check the oven'])
  // The conversation is encrypted, and it shows openly that the server can read it, as the bot
  // runs there.
  expect(await direct.channel(ben)).toMatchObject({ encrypted: true, serverCanRead: true })
  await direct.say(ben, '/remind')
  // The reminder, Ben's command and the bot's answer to it: commands work in the conversation as
  // well.
  await expect.poll(() => direct.texts(ben)).toHaveLength(3)

  // `<=` sends one command more than the limit allows, so the last is refused. The first reminder
  // was sent already and takes no place.
  for (let i = 0; i <= mostReminders; i++) await room.say(ben, `/remind 30 Look again ${i}`)
  await expect.poll(async () => (await room.texts(ben)).at(-1)).toBe('You have 20 reminders waiting already.')

  // once the bot is removed, the conversation says so
  await anna.ask(core.removeBot, { communityId: room.communityId, botId })
  // `revoke` writes this row for direct conversations only, so that Ben learns why the bot can't
  // be invited again.
  await expect.poll(conversation).toMatchObject({ declined: [{ id: botId, reason: 'deleted' }] })
})

test('a reminder for somebody who has never written to the bot waits until they accept its invitation', async () => {
  const { anna, ben, room } = await meet()
  // The reaction comes after the reminder in the rules, so once it is seen, the reminder has been
  // dealt with.
  const rules = 'when a message is posted\n  remind "Water the plants" after 30 minutes\n  react'
  const scope = memoryScope(await addRunningBot(anna, room, rules))
  await room.say(ben, 'I am away next week')
  await expect.poll(async () => (await room.lines(ben)).at(-1)?.reactions).toHaveLength(1)
  await node.alter((rows) => {
    for (const [id, later] of rows.list(scope, pending)) rows.put(scope, pending, id, { ...later, at: 1 })
  })
  const invitations = () => ben.ask(core.checkInvites)
  // Ben never wrote to the bot, so he isn't put into a conversation. He gets an invitation in the
  // bot's name.
  await expect.poll(invitations).toMatchObject([{ inviterName: 'Robo' }])
  // The default only satisfies the types: the poll above has already seen an invitation.
  const [{ id: inviteId } = { id: 0 }] = await invitations()
  const communityId = await ben.ask(core.joinInvite, { inviteId })
  const { channels = [] } = (await ben.community(communityId)) ?? {}
  // The text arrives after Ben has joined, so it was kept while the invitation was open.
  await expect.poll(() => new Room(communityId, channels[0]?.channelId ?? '').texts(ben)).toEqual(['Water the plants'])
})

test('in an encrypted channel a bot on the server reads only messages sent while the owner allows it, and members see this', async () => {
  const { anna, ben, room } = await meet({ encrypted: true })
  const { communityId, channelId } = room
  const botId = await addRunningBot(anna, room, 'when a message is posted\n  reply "{args}"')
  // Anna asks unless somebody else is named, which serves for the refused attempt by Ben.
  const allow = (allowed: boolean, who = anna) =>
    who.ask(core.setBotChannelAccess, { communityId, botId, channelId, allowed })
  // Asked as Ben, since a plain member has to see whether the server can read along.
  const serverCanRead = async () => (await room.channel(ben))?.serverCanRead
  await room.say(ben, 'before')
  await expect(allow(true, ben)).rejects.toThrow('Only the owner')
  // The refused attempt must not have changed anything.
  expect(await serverCanRead()).toBe(false)
  await allow(true)
  expect(await serverCanRead()).toBe(true)
  expect(await anna.ask(core.bots, room)).toMatchObject([{ readableChannels: ['general'] }])
  await room.say(ben, 'during')
  // "during" is there twice, from Ben and as the bot's echo. "before" has no echo, as it was sent
  // before the bot was let in.
  await expect.poll(() => room.texts(anna)).toEqual(['before', 'during', 'during'])
  await allow(false)
  await room.say(ben, 'after')
  await room.say(ben, 'and after')
  expect(await serverCanRead()).toBe(false)
  // No answer is expected, so there is nothing to poll for, and the whole list is compared.
  expect(await room.texts(anna)).toEqual(['before', 'during', 'during', 'after', 'and after'])
  const { entries } = await anna.ask(core.moderationLog, { communityId, offset: 0, pageSize: 9 })
  // Allowing and withdrawing leave one entry each. Ben's refused attempt leaves none.
  expect(entries.filter(({ action }) => action === 'bot_access').map(({ number }) => number)).toEqual([0, 1])
})

test('a bot changes members as its role allows, and pauses when its owner has to fix something', async () => {
  const { anna, ben, room } = await meet()
  const { communityId } = room
  const makeRole = (name: string, perms: Partial<core.PermsView>) =>
    anna.ask(core.saveRole, {
      communityId,
      roleId: undefined,
      name,
      color: undefined,
      perms: make(core.PermsView, perms),
    })
  // The order of creation matters: a role made earlier stands above later ones. Staff is above
  // Guest, so a bot with Staff can give Guest, which Helpers, made last, can't do below.
  const staff = await makeRole('Staff', { manageRoles: true })
  const guest = await makeRole('Guest', {})
  const botId = await addRunningBot(
    anna,
    room,
    `when someone reacts with 👍
  give the role @${guest}
when someone takes a reaction back
  take the role @${guest}`,
  )
  await room.say(anna, 'react!')
  const messageId = (await room.lines(ben)).at(-1)?.id ?? ''
  const react = (added: boolean) => ben.ask(core.react, { ...room, messageId, emoji: '👍', added })
  const bot = async () => (await anna.ask(core.bots, room)).at(0)
  const isOnline = async () => (await ben.ask(core.statuses)).some(({ userId }) => userId === botId)
  // Syncs first, so that Anna's core knows the latest roles before they are read.
  const rolesOfBen = async () => {
    await anna.ask(core.sync)
    const { members = [] } = await anna.ask(core.membersUpdate, { communityId, token: '' })
    return members.find(({ userId }) => userId === ben.id)?.roleIds
  }

  await expect.poll(isOnline).toBe(true)
  await react(true)
  const reason = 'The bot lacks the permission "manage_roles".'
  // The bot has no role yet. It stays switched on, but the stored error pauses it and tells the
  // owner what to fix.
  await expect.poll(bot).toMatchObject({ running: true, connected: false, error: reason })
  // `putBot` marks a bot with an error as asleep in its communities, so members see it go offline.
  await expect.poll(isOnline).toBe(false)
  await anna.ask(core.setMemberRole, { communityId, userId: botId, roleId: staff, given: true })
  const { rules = '' } = (await bot()) ?? {}
  // Saving the same rules again is what clears the error and lets the bot go on. The role alone
  // isn't shown to do so.
  await anna.ask(core.saveBot, { communityId, botId, rules, running: true })
  expect(await bot()).toMatchObject({ connected: true, error: '' })
  // Ben's reaction from the first attempt is still there, so he takes it back before he can react
  // anew.
  await react(false)
  await react(true)
  await expect.poll(rolesOfBen).toEqual([guest])
  await react(false)
  await expect.poll(rolesOfBen).toEqual([])

  // the owner can get the role too, until it has permissions of its own; then the bot says why it can't change the owner's
  // roles
  await anna.ask(core.react, { ...room, messageId, emoji: '👍', added: true })
  const ownRoles = async () => (await anna.ask(core.profile, { userId: anna.id, communityId })).roles
  await expect.poll(ownRoles).toMatchObject([{ name: 'Guest' }])
  // With a permission in it, Guest is no longer a role that the bot may change for the owner.
  await anna.ask(core.saveRole, {
    communityId,
    roleId: guest,
    name: 'Guest',
    perms: make(core.PermsView, { kick: true }),
  })
  await anna.ask(core.react, { ...room, messageId, emoji: '👍', added: false })
  // This refusal concerns only the member who reacted, so it is said in the channel and isn't a
  // reason to pause.
  await expect.poll(() => room.texts(anna)).toContain("You stand above me, so I can't change your roles.")
  await anna.ask(core.setMemberRole, { communityId, userId: botId, roleId: staff, given: false })
  // The same permission as Staff, but from a role below Guest, so now the order of roles is what
  // stops the bot.
  const helpers = await makeRole('Helpers', { manageRoles: true })
  await anna.ask(core.setMemberRole, { communityId, userId: botId, roleId: helpers, given: true })
  await react(true)
  await expect.poll(bot).toMatchObject({ error: 'The role "Guest" stands above the bot\'s own.' })

  await anna.ask(core.removeBot, { communityId, botId })
  expect(await anna.ask(core.bots, room)).toEqual([])
  // The bot's membership ends with it, which leaves Anna and Ben.
  expect((await anna.community(communityId))?.memberCount).toBe(2)
})

test('a stranger who writes to a bot can’t pause it in its community', async () => {
  const { anna, room } = await meet()
  const eve = await Person.create('Eve', node)
  // The rule names a fixed channel, so a command given elsewhere would also aim at this one.
  const botId = await addRunningBot(anna, room, `when /hello is used\n  send "Hello" in #${room.channelId}`)
  const { conversationId } = await eve.ask(core.messagePeer, { userId: `${botId}::${node.address}` })
  // The bot joins the conversation some time after it was opened, and only then can it hear Eve.
  await expect.poll(async () => (await eve.community(conversationId))?.userIds).toContain(botId)
  const channels = (await eve.community(conversationId))?.channels ?? []
  const direct = new Room(conversationId, channels.find(({ isVoice }) => !isVoice)?.channelId ?? '')
  await direct.say(eve, '/hello')
  await direct.say(eve, '/hello')
  await room.say(anna, '/hello')
  // A single "Hello", for Anna's command: neither of Eve's two reached the channel.
  await expect.poll(() => room.texts(anna)).toEqual(['/hello', 'Hello'])
  // An error stored because of Eve's commands would have paused the bot for the whole community.
  expect(await anna.ask(core.bots, room)).toMatchObject([{ running: true, error: '' }])
})

test('the number of bots is limited, for a community and for an account', async () => {
  const anna = await Person.create('Anna', node)
  const full = "There can't be any more of these. Remove one first."
  const fill = async () => {
    const { communityId } = await Room.create(anna)
    const create = () => anna.ask(core.createNodeBot, { communityId, rules: '' })
    // All creations are sent at once, so the limit has to hold for requests that arrive together.
    await Promise.all(Array.from({ length: mostBots }, create))
    return { communityId, create }
  }
  const first = await fill()
  // One more than `mostBots` in the same community is refused, while the account still has room,
  // as the next step shows.
  await expect(first.create()).rejects.toThrow(full)
  await fill()
  // This community is new and empty, so here it is the limit of the account that refuses, after
  // twice `mostBots`.
  await expect(fill()).rejects.toThrow(full)
  const [one] = await anna.ask(core.bots, first)
  await anna.ask(core.removeBot, { ...first, botId: one?.id ?? '' })
  // The removal freed a place in both counts, so a bot fits in again.
  await first.create()
})

test('a bot can no longer read an encrypted channel after somebody other than the owner has changed it', async () => {
  const { anna, ben, room } = await meet({ encrypted: true })
  const { communityId, channelId } = room
  const botId = await addRunningBot(anna, room, 'when a message is posted\n  reply "Hello"')
  await anna.ask(core.setBotChannelAccess, { communityId, botId, channelId, allowed: true })
  // Ben may manage bots but isn't the owner, which is the difference that this test is about.
  const perms = make(core.PermsView, { manageBots: true, send: true })
  const roleId = await anna.ask(core.saveRole, { communityId, name: 'Engineers', perms })
  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId, given: true })
  await ben.ask(core.sync)
  const readable = async () => (await anna.ask(core.bots, room))[0]?.readableChannels
  const [{ rules = '' } = {}] = await ben.ask(core.bots, room)
  const save = (changed: string) => ben.ask(core.saveBot, { communityId, botId, rules: changed, running: true })
  await save(rules)
  // Saving the rules unchanged keeps the access that the owner gave.
  expect(await readable()).toEqual(['general'])
  await save(rules.replace('Hello', '{args}'))
  // Changed rules lose it. With `{args}` the bot would repeat what it reads, which the owner never
  // agreed to.
  expect(await readable()).toEqual([])

  // with a new token or secret, ben's own program could read what the owner lets this bot read
  const program = await anna.ask(core.createApiBot, { communityId, name: 'Helper' })
  await anna.ask(core.setBotChannelAccess, { communityId, botId: program.botId, channelId, allowed: true })
  // Refused although Ben may manage bots, as this one can read an encrypted channel.
  await expect(ben.ask(core.resetWebhookUrl, { communityId, botId: program.botId })).rejects.toThrow('permission')
})

test('only rules that can run are switched on, and only by those who manage bots', async () => {
  const { anna, ben, room } = await meet({ encrypted: true })
  const { communityId, channelId } = room
  // The rule doesn't read any message, but it names an encrypted channel, and `demandRunnable`
  // checks every channel that rules name.
  const rules = `name "Robo"\nabout ""\nwhen someone joins\n  send "Hi" in #${channelId}`
  const botId = await anna.ask(core.createNodeBot, { communityId, rules })
  const save = (who: Person, text: string) => who.ask(core.saveBot, { communityId, botId, rules: text, running: true })
  await expect(save(ben, rules)).rejects.toThrow('permission')
  await expect(save(anna, rules)).rejects.toThrow('Only the owner can let a bot')
  // The problems of rules are checked before their channels, so this message comes first, though
  // the channel is still closed to the bot.
  await expect(save(anna, rules.replace('"Hi"', '""'))).rejects.toThrow('its definition has problems')
  await anna.ask(core.setBotChannelAccess, { communityId, botId, channelId, allowed: true })
  // The name stands in the rules, so saving them also renames the bot's account.
  await save(anna, rules.replace('Robo', 'Greeter'))
  expect(await anna.ask(core.bots, room)).toMatchObject([{ name: 'Greeter', running: true }])
})

test('when a community moves, its bots made of blocks are created again, switched off but with their roles, and the others are gone', async () => {
  const other = await node.startAnother()
  const { anna, ben, room } = await meet()
  const { communityId } = room
  // Called `userId` because the operation that gives a role takes the bot as a member.
  const userId = await addRunningBot(anna, room, 'when someone joins\n  send "Hi"')
  const roleId = await anna.ask(core.saveRole, {
    communityId,
    name: 'Staff',
    perms: make(core.PermsView, { kick: true }),
  })
  await anna.ask(core.setMemberRole, { communityId, userId, roleId, given: true })
  // A webhook isn't made of blocks, so it must not appear after the move.
  await anna.ask(core.createWebhook, { ...room, name: 'Builds' })
  await anna.ask(core.moveCommunity, { communityId, serverAddress: other.address })
  const [robo, ...others] = await anna.ask(core.bots, room)
  expect([robo, others]).toMatchObject([{ name: 'Robo', kind: 'node', running: false }, []])
  // Asks with the id from the new list, since the bot was created again on the other node.
  const { roles } = await anna.ask(core.profile, { userId: robo?.id ?? '', communityId })
  expect(roles).toMatchObject([{ name: 'Staff' }])
  // Anna, Ben and the bot made of blocks. The webhook is no longer counted.
  await expect.poll(async () => (await ben.community(communityId))?.memberCount).toBe(3)
  await other.end()
})
