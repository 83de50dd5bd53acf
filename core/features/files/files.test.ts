/*
 * Sends pictures, files, polls, voice messages and link previews between people on one test node,
 * and compares what arrives with what was sent. The node starts before the first test and ends
 * after the last, and each test calls `meeting` for its people and room. Most messages are queued
 * and then sent, and the receiver's lines give the ids and views for the checks. Refusals are
 * tested too: too much, no permission, or a file that belongs to another message.
 */
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { encode } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { noisyPng } from '../../../tests/noisy_png'
import { Stranger } from '../../../tests/stranger'
import { ChannelRight } from '../../model/community'
import { channelScope } from '../../model/kind'
import { Content, textContent } from '../../model/rows'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * Anna creates the room, Ben is only added to it. The permission test needs this difference: a
 * right denied to everyone stops Ben, while Anna still gets as far as the size limits.
 */
const meeting = async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  return { anna, ben, room }
}

const bytes = (text: string) => new TextEncoder().encode(text)

/**
 * `message` is spread last, so it replaces the empty defaults. The returned local id also serves
 * the tests as the id of the message that arrives.
 */
const send = async ({ ask }: Person, room: Room, message: Partial<Parameters<typeof core.queueMessage>[0]>) => {
  const localId = await ask(core.queueMessage, { ...room, text: '', files: [], fallbackText: '', ...message })
  await ask(core.sendQueued, { localId })
  return localId
}

test('a picture and files arrive as they were sent, and the node reads none of them', async () => {
  const { anna, ben, room } = await meeting()
  const picture = noisyPng(500, 400)
  const plan = bytes('The roses go behind the shed.'.repeat(20_000))
  // The first name has a directory part, which must be gone on arrival, or saving could leave
  // `directory`. The second file has exactly the largest size allowed; a later test adds one byte
  // and is refused.
  const files = [
    { name: '../plan.txt', type: '', bytes: plan },
    { name: 'songs.zip', type: '', bytes: randomBytes(5 * 1024 ** 2) },
  ]
  const messageId = await send(anna, room, { picture, files })
  for (const person of [ben, anna]) {
    const [line] = await room.lines(person)
    expect(line).toMatchObject({
      id: messageId,
      image: { width: 500, height: 400 },
      files: [
        { name: 'plan.txt', kind: 'text', size: plan.length },
        { name: 'songs.zip', kind: 'archive', size: 5 * 1024 ** 2 },
      ],
    })
    expect(Buffer.compare(await person.ask(core.lineImage, { ...room, messageId }), picture)).toBe(0)
    const directory = join(person.folder, 'downloads')
    const path = await person.ask(core.saveFile, { ...room, messageId, fileIndex: 0, directory })
    expect(path).toBe(join(directory, 'plan.txt'))
    expect(Buffer.compare(readFileSync(path), plan)).toBe(0)
  }
  // The phrase stands in the plan 20,000 times, so a plain copy on the node would contain it. The
  // next check looks for a name instead of content.
  expect(node.files).not.toContain('roses go')
  expect(node.files).not.toContain('songs.zip')

  await anna.ask(core.deleteMessage, { ...room, messageId })
  // File 1 wasn't saved above, so no earlier download can answer this.
  await expect(ben.ask(core.saveFile, { ...room, messageId, fileIndex: 1, directory: '/' })).rejects.toThrow()
})

test('files wait with their message for the node, over a restart too', async () => {
  const { anna, ben, room } = await meeting()
  const note = { name: 'note.txt', type: '', bytes: bytes('see you at nine') }
  const picture = noisyPng(20, 20)
  await room.lines(anna)
  await node.kill()
  // The node is down and `sendQueued` isn't called, so the message has to survive in the outbox
  // until the core sends it by itself.
  const queued = await anna.ask(core.queueMessage, { ...room, text: 'later', picture, files: [note], fallbackText: '' })
  anna.close()
  await anna.open()
  expect(await anna.ask(core.outbox)).toMatchObject([
    { text: 'later', picture, files: [{ name: 'note.txt', size: 15 }] },
  ])
  await node.start()
  // Polled, since the moment of sending after the node's return isn't known. The id is still the
  // one given before the restart.
  await expect.poll(() => room.lines(ben)).toMatchObject([{ id: queued, text: 'later' }])
  expect(await ben.ask(core.lineImage, { ...room, messageId: queued })).toEqual(picture)
})

test('everybody sees how a poll stands, and a vote can be changed', async () => {
  const { anna, ben, room } = await meeting()
  // The blank option is dropped, so Saturday has index 1, not 2.
  const poll = { ...room, question: 'When?', options: ['Friday', ' ', 'Saturday'], multiple: false }
  await anna.ask(core.sendPoll, poll)
  const [{ id: messageId = '' } = {}] = await room.lines(anna)
  const vote = (person: Person, ...chosen: number[]) =>
    person.ask(core.vote, { ...room, messageId, chosenIndexes: Uint8Array.from(chosen) })
  await vote(anna, 1)
  await vote(ben, 1)
  // Ben's new vote replaces his old one: Friday and Saturday then have one each, two in all.
  await vote(ben, 0)
  const standing = async (person: Person) => {
    const [line] = await room.lines(person)
    // Votes are stored as reactions without an emoji, and mustn't show up as reactions.
    expect(line?.reactions).toEqual([])
    return line?.poll
  }
  expect(await standing(ben)).toEqual({
    question: 'When?',
    multiple: false,
    options: [
      { text: 'Friday', voteCount: 1, chosen: true },
      { text: 'Saturday', voteCount: 1, chosen: false },
    ],
    voteCount: 2,
  })
  // An empty choice takes the vote back, which leaves only Anna's for Saturday.
  await vote(ben)
  expect(await standing(anna)).toMatchObject({ options: [{ voteCount: 0 }, { voteCount: 1, chosen: true }] })
  // Two options remain, so index 2 is past the end. The next vote fails because `multiple` is
  // false.
  await expect(vote(ben, 2)).rejects.toThrow()
  await expect(vote(ben, 0, 1)).rejects.toThrow()
  await expect(anna.ask(core.sendPoll, { ...poll, options: ['only one'] })).rejects.toThrow('2 to 10')
})

test('a voice message arrives with its length and levels, a link preview with its picture', async () => {
  const { anna, ben, room } = await meeting()
  const picture = noisyPng(40, 20)
  const card = { address: 'https://cafe.example/', title: 'Café', description: 'Open daily.', siteName: 'cafe.example' }
  const linkPreview = { ...card, picture, pictureWidth: 40, pictureHeight: 20 }
  const messageId = await send(anna, room, { text: 'https://cafe.example/', linkPreview })
  const note = { audio: bytes('any sound'), durationMs: 61_500, levels: Uint8Array.of(3, 200), fileName: '' }
  const localId = await anna.ask(core.queueVoiceNote, { ...room, ...note, text: 'Voice message 1:02' })
  await anna.ask(core.sendQueued, { localId })
  // The preview's picture doesn't count as the message's image. The words queued with the voice
  // message aren't its text either, but new messages are announced with them.
  expect(await room.lines(ben)).toMatchObject([
    { linkCard: { ...card, pictureWidth: 40, pictureHeight: 20 }, image: undefined },
    { text: '', voice: { durationMs: 61_500, levels: note.levels } },
  ])
  expect(await ben.ask(core.linkPicture, { ...room, messageId })).toEqual(picture)
  expect(await ben.ask(core.newMessages)).toMatchObject([{}, { text: 'Voice message 1:02' }])
})

test('attaching without permission, or too much, is refused with the reason', async () => {
  const { anna, ben, room } = await meeting()
  const everyone = { ...room, kind: 'role' as const, targetId: '0', allow: 0, deny: ChannelRight.attach }
  await anna.ask(core.setChannelOverwrite, everyone)
  await room.lines(ben)
  const file = { name: 'a.txt', type: '', bytes: bytes('a') }
  // One denied right covers files and pictures, each with its own reason, while plain words still
  // pass.
  await expect(send(ben, room, { files: [file] })).rejects.toThrow("You can't attach files in this channel.")
  await expect(send(ben, room, { picture: noisyPng(9, 9) })).rejects.toThrow("You can't post pictures in this channel.")
  await send(ben, room, { text: 'only words' })

  // Six tiny files break only the limit on their number.
  await expect(send(anna, room, { files: Array(6).fill(file) })).rejects.toThrow('Up to 5 files')
  const large = { ...file, bytes: new Uint8Array(5 * 1024 ** 2 + 1) }
  await expect(send(anna, room, { files: [large] })).rejects.toThrow('Files can be at most 5 MB.')
  await expect(send(anna, room, { picture: file.bytes })).rejects.toThrow("isn't an image Velwyn can read")
  // A refused message must not stay queued.
  expect(await anna.ask(core.outbox)).toEqual([])
})

test('a reply in a thread can hold a picture', async () => {
  const { anna, ben, room } = await meeting()
  const threadId = await room.say(anna, 'Who has a picture of the shed?')
  await room.lines(ben)
  const picture = noisyPng(30, 30)
  await ben.ask(core.sendImage, { ...room, picture, text: 'here', threadId })
  await room.lines(anna)
  const { lines = [] } = await anna.ask(core.threadLines, { ...room, threadId, token: '' })
  // The thread's lines begin with the message that it hangs on, so the reply is the second.
  expect(lines).toMatchObject([{}, { text: 'here', image: { width: 30 } }])
  expect(await anna.ask(core.lineImage, { ...room, messageId: lines[1]?.id ?? '' })).toEqual(picture)
})

test('a message can’t show a file that belongs to another message', async () => {
  const { anna, ben, room } = await meeting()
  // Eve seals and writes content of her own making, which lets her reuse the picture entry of
  // Anna's message.
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  const picture = noisyPng(60, 60)
  const messageId = await send(anna, room, { picture })
  await eve.resync()
  const content = eve.copy.channels.get(channelScope(room.communityId, room.channelId))?.get(messageId)?.content
  // Without this check, an undefined entry would let the test pass with a message that has no
  // picture.
  expect(content?.picture).toBeDefined()
  const { id } = await eve.write(
    await eve.seal(room, encode(Content, { ...textContent(''), picture: content?.picture })),
  )
  await ben.ask(core.sync)
  // Anna's picture still loads for Ben, so the refusal below isn't due to a lost file.
  expect(Buffer.compare(await ben.ask(core.lineImage, { ...room, messageId }), picture)).toBe(0)
  await expect(ben.ask(core.lineImage, { ...room, messageId: id })).rejects.toThrow('no longer there')
})
