/*
 * Runs the search for messages from end to end, against one test node that all tests here share.
 * The first two tests ask through a person's page, so they cover the node's search together with
 * the way the page opens and shows the hits. The last one asks the node directly, to measure its
 * answer. Each test gathers its own people and rooms, so messages of one don't turn up in another.
 * Within a test the steps build on each other and have to keep their order.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { encode } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { Stranger } from '../../../tests/stranger'
import { ChannelRight } from '../../model/community'
import { Content, textContent } from '../../model/rows'
import { write } from '../../protocol/node_operations'
import { searchOpen } from './model'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * Keeps just the shown texts, so that tests can compare plain strings. A refused search still
 * rejects, which isRefused below depends on.
 */
const search = async (person: Person, { communityId }: Room, query: string) =>
  (await person.ask(core.searchMessages, { communityId, query })).map(({ text }) => text)

test('a new member finds messages from before they joined in an unencrypted channel, in every script', async () => {
  const [anna, ben] = await Person.gather(node, 'Änna', 'Ben')
  const room = await Room.create(anna, { encrypted: false })
  // Each query must find its own text and no other. The queries cover beginnings of words, missing
  // accents, other capitals, punctuation, and scripts without spaces, where 京都 has to be found
  // within 東京都. "ask ann" combines a written word with the beginning of a mentioned member's name.
  const found: readonly (readonly [text: string, queries: readonly string[]])[] = [
    ['Die Gärtnerei öffnet um neun', ['gärtn', 'GARTNEREI neun', 'öffnet um']],
    ['東京都に行きます', ['東京', '京都', '都', '行きます']],
    ['พรุ่งนี้เจอกันที่สวน', ['เจอกัน', 'สวน']],
    ['कल बगीचे में मिलते हैं', ['बगीचे', 'मिल']],
    ['내일 정원에서 만나요', ['정원']],
    ['🎉 done_it "quoted" OR -x*', ['🎉', 'quoted', 'OR -x*', 'done_it']],
    [`Ask <@${anna.id}>`, ['änna', 'ask ann']],
  ]
  for (const [text] of found) await room.say(anna, text)
  // Only an option of the poll contains "walnut", but the hit is shown by its question.
  await anna.ask(core.sendPoll, { ...room, question: 'Which tree?', options: ['Walnut', 'Pear'], multiple: false })
  // so many messages that Ben's device won't have copied the first ones: the node has to find them
  for (let i = 0; i < 320; i++) await room.say(anna, `${i}`)
  await room.addMembers(anna, ben)
  for (const [text, queries] of found) {
    // The message holds the id of the mentioned member, while results show the name.
    const shown = text.replace(`<@${anna.id}>`, '@Änna')
    for (const query of queries) expect(await search(ben, room, query), query).toEqual([shown])
  }
  expect(await search(ben, room, 'walnut')).toEqual(['Which tree?'])
  // "tnerei" is in the middle of a word, and the node's search matches from the beginning. "neun
  // zehn" fails because both words are needed and no message has the second. Queries of nothing
  // but punctuation find nothing, and must not cause an error either.
  for (const query of ['tnerei', 'neun zehn', '"', '""*']) expect(await search(ben, room, query), query).toEqual([])
})

test('a search finds only present texts, in channels that the person sees', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  // Both rooms get a message with "flowerpot", but Ben joins just the first. His single hit shows
  // that the other room stays out of his results.
  const [room, other] = [await Room.create(anna, { encrypted: false }), await Room.create(anna, { encrypted: false })]
  const { communityId } = room
  await room.addMembers(anna, ben)
  const id = await room.say(anna, 'The key lies under the flowerpot')
  await other.say(anna, 'Another flowerpot')
  expect(await search(ben, room, 'flowerpot')).toEqual(['The key lies under the flowerpot'])
  await anna.ask(core.editMessage, { ...room, messageId: id, text: 'The key lies in the shed' })
  expect([await search(ben, room, 'flowerpot'), await search(ben, room, 'shed')]).toEqual([
    [],
    ['The key lies in the shed'],
  ])
  // Sets what the role with id 0 is denied in this channel. Passing 0 denies nothing, which opens
  // the channel again for the steps that follow.
  const close = (deny: number) =>
    anna.ask(core.setChannelOverwrite, { ...room, kind: 'role', targetId: '0', allow: 0, deny })
  await close(ChannelRight.view)
  // The message still exists: Anna, who created the room, gets one hit while Ben gets none.
  expect([await search(ben, room, 'shed'), await search(anna, room, 'shed')]).toMatchObject([[], [{}]])
  await close(0)

  const next = await node.startAnother()
  await anna.ask(core.moveCommunity, { communityId, serverAddress: next.address })
  await expect.poll(async () => (await ben.community(communityId))?.serverAddress).toContain(next.address)
  // Polls because the new node may not be able to answer at once. The edited text has to be found
  // there too, so the search must work for messages that came with a move.
  await expect.poll(() => search(ben, room, 'shed')).toEqual(['The key lies in the shed'])
  await anna.ask(core.deleteMessage, { ...room, messageId: id })
  expect(await search(ben, room, 'shed')).toEqual([])
  await anna.ask(core.removeMember, { communityId, userId: ben.id, banned: false })
  // Turns a rejection into true. A removed member must get an error, and an empty result wouldn't
  // count as one.
  const isRefused = () =>
    search(ben, room, 'key').then(
      () => false,
      () => true,
    )
  await expect.poll(isRefused).toBe(true)
  await next.end()
})

test('an answer stays small though somebody has written many large messages with the word', async () => {
  const anna = await Person.create('Anna', node)
  const { communityId, channelId } = await Room.create(anna, { encrypted: false })
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { communityId, validDays: 1 }))
  await eve.resync()
  // Twenty such messages hold about 1.2 million bytes, well above the node's limit of 524,288 for
  // all hits. At a little over 60,000 bytes each, eight fit and the ninth would exceed it.
  const link = { address: '', title: '', description: 'x'.repeat(60_000), siteName: '', picture: undefined }
  for (let i = 0; i < 20; i++) {
    const said = await eve.seal({ communityId, channelId }, encode(Content, { ...textContent('hello'), link }))
    await eve.links.call(node.address, write, said)
  }
  const hits = await eve.links.ask(node.address, searchOpen, { communityId, query: 'hello' })
  expect(hits.length).toBeGreaterThan(0)
  // The bound is a little higher than the node's limit, which counts the rows and not the whole
  // encoded answer.
  expect(encode(searchOpen.result, hits).length).toBeLessThan(600_000)
})
