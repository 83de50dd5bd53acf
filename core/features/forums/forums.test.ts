/*
 * Runs forums from end to end: people on one test node post, reply, search and edit tags through
 * the page's operations, and the tests check what the lists then show. The node is started once
 * and shared, so each test makes its own people and its own forum. The helpers that read sync
 * first, so that the person's copy has what others have written.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

const forumOf = async (owner: Person) => {
  const forum = await Room.create(owner)
  await owner.ask(core.setChannelKind, { ...forum, kind: 'forum' })
  return forum
}

const posts = async (person: Person, forum: Room, search: { query?: string; tagId?: number } = {}) => {
  await person.ask(core.sync)
  return person.ask(core.forumPosts, { ...forum, query: '', tagId: undefined, ...search })
}

const tags = async (person: Person, forum: Room) => {
  await person.ask(core.sync)
  return person.ask(core.forumTags, { ...forum })
}

const post = (person: Person, forum: Room, title: string, text = '', tagIds: number[] = []) =>
  person.ask(core.postForumThread, { ...forum, title, text, tagIds })

test('an encrypted forum is listed, filtered and searched; people who join later read new replies to older posts', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const forum = await forumOf(anna)
  await anna.ask(core.setForumTags, { ...forum, tagIds: [undefined], tagNames: ['Roses'], known: [] })
  // No tag has the number 7, so posting drops it and the list below shows only 1.
  await post(anna, forum, 'Thorns', 'How deep?', [1, 7])
  await post(anna, forum, '  Two\nlines ', 'about bees')
  const [bees, thorns] = await posts(anna, forum)
  expect([bees?.title, thorns]).toMatchObject(['Two lines', { title: 'Thorns', text: 'How deep?', tags: [1] }])
  expect((await posts(anna, forum, { tagId: 1 })).map(({ title }) => title)).toEqual(['Thorns'])
  // Each word is looked for by itself, in any order and in upper or lower case: "two" is in the
  // title, "bees" in the text.
  expect((await posts(anna, forum, { query: 'BEES two' })).map(({ title }) => title)).toEqual(['Two lines'])

  await forum.addMembers(anna, ben)
  expect(await posts(ben, forum)).toEqual([])
  const threadId = thorns?.id ?? ''
  await anna.ask(core.sendReply, { ...forum, threadId, text: 'Deep' })
  const [answered] = await posts(ben, forum)
  // Ben can't read the first message, so the title is empty, but the reply is enough to list the
  // thread.
  expect(answered).toMatchObject({ id: threadId, title: '', kind: '', replies: 1 })
  const { lines = [] } = await ben.ask(core.threadLines, { ...forum, threadId, token: '' })
  expect(lines.map(({ text }) => text)).toEqual(['Deep'])
  // The reply is now the newest activity, which moves the older post to the front.
  expect((await posts(anna, forum)).map(({ title }) => title)).toEqual(['Thorns', 'Two lines'])
})

test('two people edit the tags at once, and both changes stay; a removed tag marks no other posts', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const forum = await forumOf(anna)
  const save = (tagIds: (number | undefined)[], tagNames: string[], known: core.ForumTagView[] = []) =>
    anna.ask(core.setForumTags, { ...forum, tagIds, tagNames, known })
  await save([undefined, undefined], ['Roses', 'Bees'])
  const known = await tags(anna, forum)
  await save([1, 2, undefined], ['Old roses', 'Bees', 'Soil'], [...known])
  // This save still starts from the first list. "Roses" equals its known name, so the rename to
  // "Old roses" stays; 2 is known but missing, so it is removed; 3 isn't known, so it stays.
  await save([1], ['Roses'], [...known])
  expect(await tags(anna, forum)).toEqual([
    { id: 1, name: 'Old roses' },
    { id: 3, name: 'Soil' },
  ])
  // This removes 3 and adds a tag in one save. The removed row still counts for the highest
  // number, so the new tag gets 4.
  await save([1, undefined], ['Old roses', 'Water'], [...(await tags(anna, forum))])
  expect((await tags(anna, forum)).at(-1)).toEqual({ id: 4, name: 'Water' })
  await expect(save([undefined], ['x'.repeat(21)])).rejects.toThrow('A tag is 1 to 20 characters.')
  // 19 names pass the check on the length of the lists, but with tags 1 and 4 they make 21, so the
  // count after writing refuses them.
  const many = Array.from({ length: 19 }, (_, i) => `tag ${i}`)
  await expect(
    save(
      many.map(() => undefined),
      many,
    ),
  ).rejects.toThrow('A forum has at most 20 tags.')
})
