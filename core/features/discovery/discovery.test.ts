/*
 * Runs discovery end to end on two nodes, `node` and `far`, that the tests share. People list
 * communities and name links through `core` operations, others search and join, and the
 * expectations check what arrives on their side. Each test makes its own people and rooms, but
 * listings can stay on the nodes afterwards. Therefore the first test, which expects the exact
 * results of a search without words, must run before the others, and later ones search for words
 * of their own.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import type { Refusal } from '../../../src/core_bridge/native_core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { linksScope } from '../../model/kind'
import { tellNode } from '../../node/operator'
import { listing } from './model'

let node: TestNode
let far: TestNode
beforeAll(async () => {
  node = await TestNode.start()
  far = await node.startAnother()
})
afterAll(async () => {
  await far.end()
  await node.end()
})

interface Shown {
  readonly listed?: boolean
  readonly name?: string
  readonly description?: string
  readonly tags?: readonly string[]
  readonly language?: string
}

/**
 * A repeated call replaces the whole listing, with these defaults for what `shown` leaves out: a
 * plain `list(anna, room)` after one with a description and tags shows Garden without them.
 */
const list = (person: Person, { communityId }: Room, shown: Shown = {}) =>
  person.ask(core.setListing, {
    communityId,
    listed: true,
    name: 'Garden',
    description: '',
    tags: [],
    language: '',
    ...shown,
  })

/**
 * Without `vanity`, the link name is taken away while its reservation stays.
 */
const setLinkName = (person: Person, { communityId }: Room, vanity?: string) =>
  person.ask(core.setShortLink, { communityId, vanity })

const find = (person: Person, asked: { query?: string; tag?: string; language?: string } = {}) =>
  person.ask(core.discover, { query: '', tag: '', language: '', tags: [], ...asked })

const joinBy = (person: Person, joinAddress = '') => person.ask(core.joinLink, { joinAddress })

const noInvite = "this invite link doesn't exist or has expired"
const noLink = 'no community has this link'

test('people of another node find and join a listed community; when it is unlisted, its links no longer work', async () => {
  const anna = await Person.create('Anna', node)
  const [ben, cleo] = await Person.gather(far, 'Ben', 'Cleo')
  const room = await Room.create(anna)
  const other = await Room.create(ben)
  await room.addMembers(anna, ben)
  // Having been a member keeps Ben connected to `node`, whose directory he searches below, while
  // `joined` is false again.
  await ben.ask(core.leaveCommunity, room)
  await list(anna, room, { description: 'Seeds and soil', tags: ['#Plants', 'plants', 'old roses'], language: 'en_GB' })
  await list(ben, other, { name: 'Chess club', tags: ['games'] })

  // Both communities have one member, so the name decides the order.
  expect((await find(ben)).map((found) => [found.name, found.joined])).toEqual([
    ['Chess club', true],
    ['Garden', false],
  ])
  // Words match parts of the name, description or tags in any case, and every word must occur:
  // `soil` is in the description, `gard` in the name. `en` finds `en_GB`, since regions are
  // ignored.
  const searches = [{ query: 'SOIL gard' }, { tag: '#plants' }, { language: 'en' }]
  for (const search of searches) expect((await find(ben, search)).map((found) => found.name)).toEqual(['Garden'])
  // A tag must match as a whole, so `plant` doesn't find `plants`.
  for (const search of [{ query: 'snow' }, { tag: 'plant' }, { language: 'de' }])
    expect(await find(ben, search)).toEqual([])

  const [found] = await find(ben, { query: 'garden' })
  // `#Plants` and `plants` have become one tag, since the sign and the capitals are removed before
  // duplicates are.
  expect(found).toMatchObject({ node: node.address, members: 1, tags: ['plants', 'old roses'] })
  const short = await setLinkName(anna, room, 'Old-Roses')
  expect(short).toBe(`${node.address}/join/old-roses`)
  expect(await joinBy(ben, found?.joinAddress)).toBe(room.communityId)

  await list(anna, room, { listed: false })
  expect(await anna.ask(core.myListing, room)).toBeUndefined()
  await expect(joinBy(cleo, found?.joinAddress)).rejects.toThrow(noInvite)
  await expect(joinBy(cleo, short)).rejects.toThrow(noLink)
  // Listing again finds the old invite link, so its code is the same, but the link name went with
  // the removed listing and has to be set again.
  await list(anna, room)
  await setLinkName(anna, room, 'old-roses')
  expect(await joinBy(cleo, `${short}/`)).toBe(room.communityId)
})

test('the name of a short link belongs to its community until that is deleted', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const hers = await Room.create(anna)
  const his = await Room.create(ben)
  await expect(setLinkName(anna, hers, 'tulips')).rejects.toThrow('show the community in discovery first')
  await Promise.all([list(anna, hers), list(ben, his)])
  await setLinkName(anna, hers, 'tulips')
  await setLinkName(anna, hers, undefined)
  await expect(joinBy(ben, `${node.address}/join/tulips`)).rejects.toThrow(noLink)
  await expect(setLinkName(ben, his, 'tulips')).rejects.toThrow('another community on this node has that name')
  // A reservation counts while its community is found here or its invite link has moved; after the
  // deletion neither holds, so Ben can take the name.
  await anna.ask(core.deleteCommunity, hers)
  await setLinkName(ben, his, 'tulips')
  expect(await joinBy(anna, `${node.address}/join/tulips`)).toBe(his.communityId)
})

test('links and listing still work after the community has moved', async () => {
  const [anna, ben, cleo, dora] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Dora')
  const room = await Room.create(anna)
  await room.addMembers(anna, dora)
  dora.close()
  await list(anna, room, { name: 'Wanderers' })
  const short = await setLinkName(anna, room, 'wanderers')
  // Found before the move, so `before` and `short` hold the old node's address and have to lead on
  // from there.
  const [before] = await find(ben, { query: 'wanderers' })
  await anna.ask(core.moveCommunity, { ...room, serverAddress: far.address })
  expect(await joinBy(ben, before?.joinAddress)).toBe(room.communityId)
  expect(await joinBy(cleo, short)).toBe(room.communityId)
  // Dora hasn't followed: anybody could move a community here with thousands of members who never come
  expect(await find(anna, { query: 'wanderers' })).toMatchObject([{ node: far.address, members: 3 }])
  expect(await anna.ask(core.myListing, room)).toMatchObject({ shortLink: `${far.address}/join/wanderers` })
})

test("a listing with another community's link isn't shown, and a node that is away doesn't delay the others", async () => {
  const lying = await node.startAnother()
  const eve = await Person.create('Eve', lying)
  const ben = await Person.create('Ben', far)
  const room = await Room.create(eve)
  const strangers = await Room.create(ben)
  const stolen = await ben.ask(core.createInvite, { ...strangers, validDays: 7 })
  await room.addMembers(eve, ben)
  await list(eve, room, { name: 'Free puppies' })
  expect(await find(ben, { query: 'puppies' })).toHaveLength(1)
  // `setListing` takes no code from its caller, as the node puts in that of the community's public
  // link, so the row itself is altered here.
  await lying.alter((rows) => {
    const known = rows.read(linksScope, listing, room.communityId)
    if (known) rows.put(linksScope, listing, room.communityId, { ...known, code: stolen })
  })
  await ben.ask(core.sync)
  expect(await find(ben, { query: 'puppies' })).toEqual([])
  // This listing at `far` is the one result expected once `lying` has ended: one answer is enough
  // for a search, and nodes that fail are passed over.
  await list(ben, strangers, { name: 'Puppies for good homes' })
  await lying.end()
  expect(await find(ben, { query: 'puppies' })).toHaveLength(1)
})

test('only owners can list a community, and invalid listings are refused', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await expect(list(ben, room)).rejects.toThrow('only the owner can list the community')
  // In order: a name that is blank after trimming, 61 characters where 60 are allowed, 301 where
  // 300 are, six tags where five are, a tag with signs outside the permitted ones, and a language
  // that isn't a code such as `en` or `en_GB`.
  const refused: readonly Shown[] = [
    { name: ' ' },
    { name: 'x'.repeat(61) },
    { description: 'x'.repeat(301) },
    { tags: ['a', 'b', 'c', 'd', 'e', 'f'] },
    { tags: ['<b>'] },
    { language: 'English' },
  ]
  for (const shown of refused) {
    await expect(list(anna, room, shown)).rejects.toThrow('the listing needs a name, short texts, simple tags')
  }
  expect(await anna.ask(core.myListing, room)).toBeUndefined()
  // Needed before the link names: without a listing, the request is refused before the name is
  // looked at.
  await list(anna, room)
  const badName: Refusal = 'A link name has 3 to 32 lowercase letters, digits and dashes.'
  // Two characters, 33 characters, a slash and an accented letter. Capitals would pass, since
  // names are put in lowercase first.
  for (const vanity of ['ab', 'x'.repeat(33), 'a/b', 'rosé']) {
    await expect(setLinkName(anna, room, vanity)).rejects.toThrow(badName)
  }
})

test('only the node’s operators can remove a reported listing for good', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await list(anna, room, { name: 'Cheap watches' })
  const [found] = await find(ben, { query: 'watches' })
  await ben.ask(core.reportListing, { serverAddress: node.address, listingId: found?.id ?? '', reason: 'a scam' })
  // The file has one report to a line, and the newest is at the end.
  const [last = ''] = readFileSync(join(node.folder, 'reports.jsonl'), 'utf8').trim().split('\n').slice(-1)
  const report = JSON.parse(last)
  expect(report).toMatchObject({ by: { name: 'Ben' }, listing: { name: 'Cheap watches' }, reason: 'a scam' })

  const guess = { method: 'POST', headers: { Authorization: 'Bearer ' }, body: report.listing.id }
  expect((await fetch(`${node.address}/operator/unlist`, guess)).status).toBe(404)
  // The command looks for a community's id, so a word from its name finds nothing.
  await expect(tellNode(node.folder, ['unlist', 'watches'])).rejects.toThrow('no listing watches')
  expect(await tellNode(node.folder, ['unlist', report.listing.id])).toContain('Cheap watches')
  expect(await find(ben, { query: 'watches' })).toEqual([])
  // The `barred` row outlasts the listing, and `setListing` checks it before it looks at the new
  // texts.
  await expect(list(anna, room)).rejects.toThrow("The server's operators have taken this community out of discovery.")
})

test('a short link opened in a browser shows the community’s name, escaped', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  // Names are limited in length but not in their characters, so the markup gets into the listing
  // and the page has to escape it.
  await list(anna, room, { name: '<i>Moths</i> & co' })
  const short = (await setLinkName(anna, room, 'moths')) ?? ''
  const page = await fetch(short)
  expect(page.headers.get('Content-Security-Policy')).toContain("default-src 'none'")
  expect(await page.text()).toContain('invited to &lt;i&gt;Moths&lt;/i&gt; &amp; co')
  expect((await fetch(`${node.address}/join/nobody`)).status).toBe(404)
})
