/** Webhooks, API bots and external bots, each with a program that uses them. */
import { createHmac } from 'node:crypto'
import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Bot } from '../../../bot_library'
import * as core from '../../../src/core_bridge/core'
import { make } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { ChannelRight } from '../../model/community'
import { Signer } from '../../model/keys'
import { Connections } from '../../page/connections'
import { joinByCode } from '../../protocol/node_operations'
import { readCredential } from './credential'

/**
 * All tests share this node. They don't disturb each other, since each creates its own people and
 * communities.
 */
let node: TestNode
beforeAll(async () => {
  vi.stubEnv('VELWYN_BOTS_API_PRIVATE_EVENTS', 'on')
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * Anna creates the room, and Ben is an ordinary member. It is unencrypted, so that the node itself
 * can read and write for webhooks and API bots; without that option a room is encrypted, as the
 * tests of external bots use it.
 */
const meet = async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna, { encrypted: false })
  await room.addMembers(anna, ben)
  return { anna, ben, room }
}

test('a webhook posts what is sent to its secret address, until that is replaced', async () => {
  const { anna, ben, room } = await meet()
  // a webhook that a moderator creates can write where only moderators can
  await anna.ask(core.setChannelKind, { ...room, kind: 'announcement' })
  const { botId, url } = await anna.ask(core.createWebhook, { ...room, name: 'Builds' })
  const post = async (address: string, body: string) => (await fetch(address, { method: 'POST', body })).status
  expect(await post(url, JSON.stringify({ content: 'Build 7 is done, <@everyone>' }))).toBe(204)
  // Each refusal has its own status: 400 for JSON without content, 413 for a body of 2 MiB, and
  // 404 for an address whose secret is wrong by one added character.
  expect(await post(url, '{}')).toBe(400)
  expect(await post(url, 'x'.repeat(2 * 1024 ** 2))).toBe(413)
  expect(await post(`${url}x`, 'hello')).toBe(404)
  const [line] = await room.lines(ben)
  expect(line).toMatchObject({ authorName: 'Builds', botKind: 'webhook', text: 'Build 7 is done, @everyone' })
  // Renewing keeps the bot and replaces its secret, so the old address stops working at once while
  // the new one posts as the same bot.
  const next = await anna.ask(core.resetWebhookUrl, { ...room, botId })
  expect(await post(url, 'old')).toBe(404)
  expect(await post(next, 'new')).toBe(204)
  await anna.ask(core.removeBot, { ...room, botId })
  expect(await post(next, 'gone')).toBe(404)
  // The last part of the address is the secret. It must not appear in the node's files, because
  // the node is given only its digest.
  expect(node.files).not.toContain(next.split('/').at(-1))
})

test('the program of an API bot gets events, and answers with actions named like blocks', async () => {
  const { anna, ben, room } = await meet()
  const { token, address, botId } = await anna.ask(core.createApiBot, { ...room, name: 'Helper' })
  // Without a body this is a GET request: JSON.stringify gives undefined then, and fetch refuses a
  // GET that has a body. To pass another secret without a body, give undefined for the body.
  const call = (path: string, body?: object, secret = token) =>
    fetch(`${address}${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { Authorization: `Bearer ${secret}` },
      body: JSON.stringify(body),
    })
  const eventsAfter = async (number: number) => (await (await call(`/events?after=${number}`)).json()).events
  // This always changes the token. In base64url, 42 characters hold 252 of the secret's 256 bits,
  // and the last holds 4 bits and two zeros. Its place in the alphabet is thus a multiple of 4,
  // while `_` has place 63.
  expect((await call('', undefined, token.replace(/.$/, '_'))).status).toBe(401)
  expect(await (await call('')).json()).toMatchObject({
    name: 'Helper',
    community: 'Garden',
    channels: [{ id: room.channelId, name: 'general', canSend: true }],
  })

  // Not awaited yet: the request is under way while Ben writes, and the events that it brings must
  // include his message.
  const waiting = eventsAfter(0)
  await room.say(ben, 'What time is it?')
  const [event] = await waiting
  expect(event).toMatchObject({ kind: 'message', member: ben.id, name: 'Ben', text: 'What time is it?' })
  const { channel, message } = event
  // The same `id` is sent twice below. Both calls succeed, but the list of lines further down has
  // the reply only once, so a program may repeat a call when it doesn't know whether the first one
  // arrived.
  const reply = { kind: 'reply', text: 'Time for tea.', channel, message, id: 'once' }
  for (let i = 0; i < 2; i++) expect((await call('/do', reply)).status).toBe(204)
  expect((await call('/do', { kind: 'react', emoji: '🫖', channel, message })).status).toBe(204)
  // Each of these can't be carried out as it stands: waiting isn't an action for a program, and
  // the others lack a text, a message or a member.
  const impossible = [
    { kind: 'wait', seconds: 5 },
    { kind: 'send', channel },
    { kind: 'react', emoji: '🫖', channel },
    { kind: 'dm', text: 'To nobody' },
  ]
  for (const action of impossible) expect((await call('/do', action)).status, action.kind).toBe(400)
  // This action is complete, so the answer is 403 and not 400: the bot lacks the right to do it.
  expect((await call('/do', { kind: 'timeout', member: ben.id })).status).toBe(403)
  // toMatchObject also compares the length of a list, so these two lines prove that neither the
  // repeated reply nor the refused `send` wrote anything.
  expect(await room.lines(ben)).toMatchObject([
    { text: 'What time is it?', reactions: [{ emoji: '🫖' }] },
    { text: 'Time for tea.', botKind: 'api', reply: { authorName: 'Ben' } },
  ])

  await room.say(ben, 'Thanks')
  // The number is that of the last event already seen, which isn't sent again. The bot's own reply
  // came after it but isn't in the result, so a bot doesn't get its own messages as events.
  const next = await eventsAfter(event.number)
  expect(next).toMatchObject([{ text: 'Thanks' }])
  await anna.ask(core.resetApiBotToken, { ...room, botId })
  expect((await call('')).status).toBe(401)
})

test('events are sent to an address, signed and in order, also after a failure', async () => {
  const { anna, ben, room } = await meet()
  const received: { headers: IncomingHttpHeaders; body: string }[] = []
  const receiver = createServer(async (request, response) => {
    let body = ''
    for await (const piece of request) body += piece
    // The body is kept as the text that arrived, since the signature is computed over exactly this
    // text; parsing and encoding it again could change it.
    received.push({ headers: request.headers, body })
    response.writeHead(200).end()
  })
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await new Promise<void>((resolve) => receiver.listen(0, '127.0.0.1', resolve))
  const { port } = receiver.address() as AddressInfo
  const { botId, signingSecret } = await anna.ask(core.createApiBot, { ...room, name: 'Helper' })
  await anna.ask(core.setApiBotEventsUrl, { ...room, botId, address: `http://127.0.0.1:${port}/` })
  await room.say(ben, 'one')
  await room.say(ben, 'two')
  await expect.poll(() => received.map(({ body }) => JSON.parse(body).text)).toEqual(['one', 'two'])
  // The default is there for the types: the poll above has already seen two entries.
  const [{ headers, body } = { headers: {}, body: '' }] = received
  const signed = `${headers['velwyn-timestamp']}.${body}`
  // The signature is an HMAC of the timestamp, a dot and the body, in hexadecimal. The key is the
  // signing secret as text, not the bytes that it encodes.
  expect(headers['velwyn-signature']).toBe(createHmac('sha256', signingSecret).update(signed).digest('hex'))
  // From here on nothing accepts events, so sending `three` fails, and the list of bots has to
  // show an error for this bot.
  receiver.close()
  await room.say(ben, 'three')
  const error = async () => (await anna.ask(core.bots, room)).find(({ id }) => id === botId)?.apiError
  await expect.poll(error).not.toBe('')
})

test('an external bot reads and answers in an encrypted channel, until it is removed', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { credential, botId } = await anna.ask(core.addExternalBot, { ...room, name: 'Clock' })
  await expect(Bot.connect('secret')).rejects.toThrow('not a bot credential')
  // A credential that lacks just its last character is recognised as one, but refused as damaged.
  // This is a different error from the one for a text that was never a credential.
  await expect(Bot.connect(credential.slice(0, -1))).rejects.toThrow('damaged')
  const bot = await Bot.connect(credential)
  // Both handlers are set before Ben writes, so the bot can't miss his message.
  bot.onMessage(async (message) => {
    await message.react('⏰')
    await message.reply(`It is late, ${message.authorName}.`, { buttons: ['How late?'] })
  })
  bot.onPress((press) => press.reply(`Very late: ${press.button}`))
  await room.say(ben, 'What time is it?')
  await expect.poll(() => room.texts(ben)).toEqual(['What time is it?', 'It is late, Ben.'])
  const [question, answer] = await room.lines(ben)
  expect(question?.reactions).toMatchObject([{ emoji: '⏰' }])
  expect(answer).toMatchObject({ botKind: 'external', buttons: [{ label: 'How late?' }] })
  // The node can't read this channel, so the bot's answer shows that its program opened the
  // message with its own keys.
  expect(await room.channel(ben)).toMatchObject({ encrypted: true, serverCanRead: false })
  // The label serves as the button's id. Since an external bot wrote the message, the press goes
  // as a signal to its program, not to the node's own handling of buttons.
  await ben.ask(core.pressButton, { ...room, messageId: answer?.id ?? '', buttonId: 'How late?' })
  await expect.poll(() => room.texts(ben)).toContain('Very late: How late?')

  await anna.ask(core.setChannelKind, { ...room, kind: 'forum' })
  // The handler for messages also gets the opening post of a forum thread, and its reply lands in
  // that thread, which then counts one reply.
  await ben.ask(core.postForumThread, { ...room, title: 'The time', text: 'And now?', tagIds: [] })
  const posts = () => ben.ask(core.forumPosts, { ...room, tagId: undefined, query: 'And now?' })
  await expect.poll(posts).toMatchObject([{ title: 'The time', replies: 1 }])

  // The spy is set before the removal, because the bot's program reports that on the console. The
  // check then expects exactly one call with one text.
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  await anna.ask(core.removeBot, { ...room, botId })
  await expect.poll(() => errors.mock.calls).toEqual([[expect.stringContaining('This bot was removed')]])
  errors.mockRestore()
  await room.say(ben, 'Still there?')
  await expect(Bot.connect(credential)).rejects.toThrow('revoked')
  // The bot no longer answers, so Ben's message stays the last one.
  expect((await room.texts(anna)).at(-1)).toBe('Still there?')
})

test('an external bot takes no orders that its owner has given in another community, whose announcements this one follows', async () => {
  const anna = await Person.create('Anna', node)
  const [news, room] = [await Room.create(anna, { encrypted: false }), await Room.create(anna)]
  await anna.ask(core.setChannelKind, { ...news, kind: 'announcement' })
  const target = { targetCommunityId: room.communityId, targetChannelId: room.channelId }
  await anna.ask(core.followChannel, { ...news, ...target })
  const bot = await Bot.connect((await anna.ask(core.addExternalBot, { ...room, name: 'Porter' })).credential)
  const heard: string[] = []
  bot.onMessage(({ text }) => heard.push(text))
  await news.say(anna, '/open the gate')
  // Waits until the copied announcement is in the room. Otherwise the test could pass just because
  // the bot hadn't received it yet.
  await expect.poll(() => room.texts(anna)).toEqual(['/open the gate'])
  await room.say(anna, '/close')
  // `/close` was written later than the copy, so once the bot has heard it, the missing `/open the
  // gate` was skipped and isn't merely late.
  await expect.poll(() => heard).toEqual(['/close'])
  bot.end()
})

test('a bot can’t come into another community by an invite link: filters and limits don’t apply to bots', async () => {
  const [anna, eve] = await Person.gather(node, 'Anna', 'Eve')
  const [room, hers] = [await Room.create(anna), await Room.create(eve)]
  const { credential } = await eve.ask(core.addExternalBot, { ...hers, name: 'Seller' })
  // The credential is taken apart to ask the node directly as the bot's device, which the bot
  // library isn't used for here.
  const { deviceId, profile, signSecret } = await readCredential(credential)
  const signer = await Signer.from(signSecret)
  const links = new Connections({ deviceId, signer, profile, onNewerProfile: () => {}, isRemovedBy: async () => true })
  // The invite's code is the part of the link after `#`.
  const [, code = ''] = (await anna.ask(core.createInvite, { ...room, validDays: 1 })).split('#')
  await expect(links.ask(node.address, joinByCode, { code })).rejects.toThrow("don't have the permission")
  links.dispose()
})

test('a member who loses the right to manage bots loses their secrets too, and in a timeout can’t write through them', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna, { encrypted: false })
  await room.addMembers(anna, ben, cleo)
  const { communityId } = room
  const perms = make(core.PermsView, { manageBots: true })
  const roleId = await anna.ask(core.saveRole, {
    communityId,
    roleId: undefined,
    name: 'Staff',
    color: undefined,
    perms,
  })
  const give = (given: boolean) => anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId, given })
  await give(true)
  // Ben's page takes in his new role before he uses it.
  await ben.ask(core.sync)
  const { url, botId } = await ben.ask(core.createWebhook, { ...room, name: 'Builds' })
  const { token, address } = await ben.ask(core.createApiBot, { ...room, name: 'Helper' })
  const { credential } = await ben.ask(core.addExternalBot, { ...room, name: 'Clock' })
  const bot = await Bot.connect(credential)
  const post = async (to = url) => (await fetch(to, { method: 'POST', body: 'hello' })).status
  const callApi = async () => (await fetch(address, { headers: { Authorization: `Bearer ${token}` } })).status
  const people = async () => (await anna.community(communityId))?.memberCount
  // Six members: three people and three bots, one of each kind.
  expect([await post(), await callApi(), await people()]).toEqual([204, 200, 6])

  const timeout = { communityId, userId: ben.id, reason: '' }
  await anna.ask(core.setTimeout, { ...timeout, seconds: 60 })
  // The secret is still right, so the answer is 403 and not 404. The same address works again when
  // the timeout ends.
  await expect.poll(() => post()).toBe(403)
  await expect(ben.ask(core.createWebhook, { ...room, name: 'More' })).rejects.toThrow('in a timeout')
  await anna.ask(core.endTimeout, { communityId, userId: ben.id })
  await expect.poll(() => post()).toBe(204)

  await give(false)
  // No polling is needed here, since the holder's right is looked up at each use of a secret. The
  // external bot's departure takes a moment, so the count is polled: it falls from 6 to 5, and the
  // other two bots stay members without a working secret.
  expect([await post(), await callApi()]).toEqual([404, 401])
  await expect.poll(people).toBe(5)
  await expect(Bot.connect(credential)).rejects.toThrow('revoked')
  const error = "The person who connected it can't manage bots here any more."
  expect(await anna.ask(core.bots, room)).toMatchObject([{ error }, { error }, { name: 'Clock', error }])
  // By renewing the address Anna becomes the webhook's holder, and her right counts from then on,
  // so the same bot works again.
  expect(await post(await anna.ask(core.resetWebhookUrl, { ...room, botId }))).toBe(204)
  bot.end()
})

test('a member can’t get the secret of a bot that stands above them', async () => {
  const { anna, ben, room } = await meet()
  const { communityId } = room
  // Each call creates a separate role. The bot's is created before Ben's, and with these two roles
  // the bot doesn't stand below him.
  const give = async (userId: string, perms: Partial<core.PermsView>) => {
    const role = { name: 'Helpers', color: undefined, perms: make(core.PermsView, { send: true, ...perms }) }
    const roleId = await anna.ask(core.saveRole, { communityId, roleId: undefined, ...role })
    await anna.ask(core.setMemberRole, { communityId, userId, roleId, given: true })
  }
  const { botId } = await anna.ask(core.createApiBot, { communityId, name: 'Keeper' })
  await give(botId, { ban: true })
  await give(ben.id, { manageBots: true })
  await expect(ben.ask(core.resetApiBotToken, { communityId, botId })).rejects.toThrow('not below yours')
})

test('whoever manages bots can’t read by one of them what they don’t see themselves', async () => {
  const { anna, ben, room } = await meet()
  const { communityId } = room
  const { botId } = await anna.ask(core.createApiBot, { communityId, name: 'Keeper' })
  const role = { name: 'Helpers', color: undefined, perms: make(core.PermsView, { send: true, manageBots: true }) }
  const roleId = await anna.ask(core.saveRole, { communityId, roleId: undefined, ...role })
  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId, given: true })
  // This first renewal succeeds, which shows that the later refusal comes from the changed channel
  // and not from Ben's role.
  await ben.ask(core.resetApiBotToken, { communityId, botId })
  const { view } = ChannelRight
  await anna.ask(core.setChannelOverwrite, { ...room, kind: 'member', targetId: botId, allow: view, deny: 0 })
  // Ben loses sight of the channel by this denial, while the bot keeps it by the allowance of its
  // own. Its token would now let him read what he can't see.
  await anna.ask(core.setChannelOverwrite, { ...room, kind: 'role', targetId: '0', allow: 0, deny: view })
  await expect(ben.ask(core.resetApiBotToken, { communityId, botId })).rejects.toThrow("don't have the permission")
})

test('bots can invite only members of their community, and all together no more often than a person', async () => {
  const { anna, ben, room } = await meet()
  const stranger = await Person.create('Cleo', node)
  const write = async (member: string) => {
    const { token, address } = await anna.ask(core.createApiBot, { ...room, name: 'Seller' })
    const body = JSON.stringify({ kind: 'dm', text: 'Buy gold', member })
    return (await fetch(`${address}/do`, { method: 'POST', headers: { Authorization: `Bearer ${token}` }, body }))
      .status
  }
  expect(await write(stranger.id)).toBe(403)
  // Each call of `write` creates another bot, so the limit can't be one for each bot: the first
  // ten invitations pass, and the eleventh and twelfth are refused. The refused one to a stranger
  // doesn't count.
  for (let i = 0; i < 12; i++) expect(await write(ben.id)).toBe(i < 10 ? 204 : 403)
  await ben.ask(core.sync)
  expect(await ben.ask(core.checkInvites)).toHaveLength(10)
  // nobody can accept what a removed bot has asked
  for (const { id: botId } of await anna.ask(core.bots, room)) await anna.ask(core.removeBot, { ...room, botId })
  await ben.ask(core.sync)
  expect(await ben.ask(core.checkInvites)).toEqual([])
})

test('a bot joins a conversation if it takes messages, else it declines', async () => {
  const { anna, ben, room } = await meet()
  const { botId } = await anna.ask(core.createApiBot, { ...room, name: 'Helper' })
  await ben.ask(core.sync)
  const { conversationId } = await ben.ask(core.messageMember, { communityId: room.communityId, userId: botId })
  const conversation = () => ben.community(conversationId)
  const refusal = { id: botId, name: 'Helper', reason: 'no_dms' }
  // The bot declines since it takes no messages yet, so Ben is the only member.
  await expect.poll(conversation).toMatchObject({ declined: [refusal], pendingNames: [], memberCount: 1 })
  await ben.ask(core.dismissDeclined, { conversationId })
  expect(await conversation()).toMatchObject({ declined: [], channels: [{ serverCanRead: true }, {}] })
  // a new message invites the bot once more; when screens retry sending that message, it isn't invited again
  const { channelId = '' } = (await conversation())?.channels[0] ?? {}
  // The message stays in Ben's outbox, as nobody else is in the conversation, but trying to send
  // it has invited the bot again.
  await expect(new Room(conversationId, channelId).say(ben, 'Hello?')).rejects.toThrow('Not sent yet')
  await expect.poll(conversation).toMatchObject({ declined: [refusal] })
  await ben.ask(core.dismissDeclined, { conversationId })
  // Sends the waiting message once more. If this invited the bot again, a new refusal would appear
  // after the sync.
  await ben.ask(core.flushOutbox)
  await ben.ask(core.sync)
  expect(await conversation()).toMatchObject({ declined: [] })
  await anna.ask(core.setApiBotDms, { ...room, botId, dmsAllowed: true })
  await ben.ask(core.messageMember, { communityId: room.communityId, userId: botId })
  await expect.poll(conversation).toMatchObject({ declined: [], memberCount: 2 })

  const { url } = await anna.ask(core.createWebhook, { ...room, name: 'Builds' })
  // The webhook's id is the part of its address before the secret. Unlike an API bot, a webhook
  // can't be invited to a conversation at all.
  const userId = url.split('/').at(-2) ?? ''
  await anna.ask(core.sync)
  await expect(anna.ask(core.messageMember, { communityId: room.communityId, userId })).rejects.toThrow("can't join")
})
