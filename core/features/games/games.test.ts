/*
 * Lets several people play on one test node, which is started once and shared by the tests. An
 * action goes through one guest's page, and the effect is then mostly polled from the views of the
 * others, because signals take time to arrive. Some tests close and open a page to see what a
 * table keeps, and others feed it saved files, packages or forged signals. Where a test replaces a
 * method on a prototype, this affects the pages of every guest at once, so the original is put
 * back before the next test begins.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { addMembers, crowdOf } from '../../../scripts/bench/shared/crowd'
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { decode, encode } from '../../../src/core_bridge/wire'
import { emptyDoc, encodeDoc } from '../../../src/games/model/documents'
import { Person, TestNode } from '../../../tests/core_people'
import { Guest } from '../../../tests/game_guests'
import { Stranger } from '../../../tests/stranger'
import { ChannelRight } from '../../model/community'
import { channelScope } from '../../model/kind'
import { toKnownProfile } from '../../model/profile'
import { mostSignalBytes } from '../../node/page_feed'
import { MovedCommunities } from '../../page/moved_communities'
import { Signals } from '../../page/signals'
import { Store } from '../../page/store'
import { findProfile } from '../../protocol/node_operations'
import { largestGame, PictureBounds } from './game_pictures'
import { fromTable, heartbeatMs, longestSilenceMs, TableRequest, TableUpdate, tablesHere, toTable } from './model'
import { SavedTable } from './saved_table'
import { TableLine } from './table_line'
import { sendEveryMs } from './table_visitors'
import { viewOf } from './view_entries'

let node: TestNode

beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * The guests come in the order of the names. Ada can ban members, change the rights of a channel
 * and move the community, so tests that need such an act leave it to her.
 */
const gather = async () =>
  (await Guest.gather(...(await Person.gather(node, 'Ada', 'Ben', 'Eve')))) as [Guest, Guest, Guest]

/** A player's cards, as they see them themselves. */
const holeOf = async (guest: Guest, table: number) => {
  const view = await guest.view(table)
  // Seats are searched by slot because view.you holds a slot, while the poker players are looked
  // up by the position of the seat. Without a view or a seat the position is -1, and the result is
  // undefined.
  const seat = view?.seats.findIndex((player) => player?.slot === view.you) ?? -1
  return view?.poker?.players.get(seat)?.hole
}

test('two people play chess while a third one watches', async () => {
  const [ada, ben, eve] = await gather()
  const table = await ada.start('chess')
  await ben.sit(table)
  await eve.sit(table, { watching: true })
  // Eve watches, so she isn't part of the count, which is 2 and not 3.
  await expect.poll(() => ben.tables()).toMatchObject([{ kind: 'chess', players: 2, hostName: 'Ada', joined: true }])
  const names = (await eve.view(table))?.seats.map((player) => player?.name)
  expect(names).toEqual(['Ada', 'Ben'])
  const guests = [ada, ben, eve]
  const views = () => Promise.all(guests.map((guest) => guest.view(table)))
  await expect.poll(async () => (await ben.view(table))?.watchers).toMatchObject([{ name: 'Eve' }])
  // Who plays white isn't known beforehand. Before the first move, the page of whoever has legal
  // moves belongs to white, so Ada's view alone decides the order of the pair.
  const white = (await ada.view(table))?.chess?.legal.size ? [ada, ben] : [ben, ada]
  await white[0]?.act(table, { t: 'chess', from: 'e2', to: 'e4' })
  await expect.poll(async () => (await views()).map((view) => view?.chess?.san)).toEqual([['e4'], ['e4'], ['e4']])
  await white[1]?.act(table, { t: 'chess', from: 'e7', to: 'e5' })
  await expect.poll(async () => (await views()).every((view) => view?.chess?.san.length === 2)).toBe(true)
})

test('people who are invisible play like everybody else', async () => {
  const [ada, ben] = await gather()
  for (const { person } of [ada, ben]) await person.ask(core.setStatus, { status: 'invisible' })
  const table = await ada.start('chess')
  await expect.poll(() => ben.tables()).toHaveLength(1)
  await ben.sit(table)
  const [white] = (await ada.view(table))?.chess?.legal.size ? [ada] : [ben]
  await white?.act(table, { t: 'chess', from: 'e2', to: 'e4' })
  await expect.poll(async () => (await ada.view(table))?.chess?.san).toEqual(['e4'])
  await expect.poll(async () => (await ben.view(table))?.chess?.san).toEqual(['e4'])
})

test('the starter of several tables sees them in the same order when the page is opened again', async () => {
  const [ada, ben] = await gather()
  const ids = []
  // Chess comes twice, so the ids are compared: a list of kinds would look the same if those two
  // tables were swapped.
  for (const game of ['chess', 'holdem', 'checkers', 'chess', 'backgammon']) ids.push(await ada.start(game))
  const shown = async (guest: Guest) => (await guest.tables()).map(({ key }) => key.id)
  await expect.poll(() => shown(ben)).toEqual(ids)
  ada.person.close()
  await ada.person.open()
  await expect.poll(() => shown(ada)).toEqual(ids)
})

test('a table is there again though the page takes long to read its copy of the node', async () => {
  const [ada, ben] = await gather()
  const table = await ada.start('chess')
  await ben.sit(table)
  ada.person.close()
  // Taken from the prototype before the spy replaces it. Inside the replacement, this.range would
  // be the replacement itself and call itself without end.
  const { range } = Store.prototype
  const slow = vi.spyOn(Store.prototype, 'range').mockImplementation(async function (this: Store, keys, ...how) {
    // Keys under games: are read at full speed and the others 100 ms later, so the page has its
    // tables before the rest of what it stored.
    if (!keys.from.startsWith('games:')) await new Promise((resolve) => setTimeout(resolve, 100))
    return range.call(this, keys, ...how)
  } as typeof range)
  await ada.person.open()
  // Reads that are already under way keep their delay; those that start from here on run normally.
  slow.mockRestore()
  await expect.poll(async () => (await ada.view(table))?.seats.map((player) => player?.name)).toEqual(['Ada', 'Ben'])
})

test('guests go on as soon as the starter’s page has read its tables, without waiting for its next heartbeat', async () => {
  const [ada, ben] = await gather()
  const table = await ada.start('chess')
  await ben.sit(table)
  ada.person.close()
  await expect.poll(async () => (await ben.view(table))?.hostAway).toBe(true)
  const { range } = Store.prototype
  const slow = vi.spyOn(Store.prototype, 'range').mockImplementation(async function (this: Store, keys, ...how) {
    // The reverse of the test above: here the keys under games: wait, for a whole second, so that
    // the page can be connected long before it knows its tables.
    if (keys.from.startsWith('games:')) await new Promise((resolve) => setTimeout(resolve, 1000))
    return range.call(this, keys, ...how)
  } as typeof range)
  await ada.person.open()
  // Half a heartbeat is the limit, so a page that lets a whole interval pass before it reports its
  // tables would fail here.
  await expect.poll(async () => (await ben.view(table))?.hostAway, { timeout: heartbeatMs / 2 }).toBe(false)
  slow.mockRestore()
})

test('a poker hand continues unchanged when the starter opens the page again', async () => {
  const [ada, ben, eve] = await gather()
  const table = await ada.start('holdem')
  await ben.sit(table)
  await eve.sit(table)
  const hole = (guest: Guest) => holeOf(guest, table)
  await expect.poll(async () => (await hole(ben))?.every(Boolean)).toBe(true)
  const before = await hole(ben)
  // Kept from before the page closes, because the number of the hand is compared with it at the
  // end.
  const bens = await ben.view(table)
  // nobody is sent the cards of another player
  expect([...(bens?.poker?.players ?? [])].filter(([, { hole }]) => hole.some(Boolean))).toHaveLength(1)
  ada.person.close()
  const isAway = async () => (await ben.view(table))?.hostAway
  await expect
    .poll(async () => {
      // Ben folds again at each attempt until his page shows Ada as away. Her page is closed by
      // then, so none of these folds may count: afterwards he must have the same cards in the same
      // hand.
      if (!(await isAway())) await ben.act(table, { t: 'poker', move: 'fold', amount: 0 })
      return isAway()
    })
    .toBe(true)
  await ada.person.open()
  await expect.poll(isAway).toBe(false)
  expect(await hole(ben)).toEqual(before)
  expect((await ada.view(table))?.poker?.hand).toBe(bens?.poker?.hand)

  // if a player leaves while the starter is away, their seat is free when the table continues
  ada.person.close()
  await eve.person.ask(core.gameLeave, { ...eve.place, tableId: table })
  await ada.person.open()
  // Free seats give an empty array, which flatMap drops, so the list has just the names of those
  // who sit, in the order of the seats.
  const seated = async () => (await ada.view(table))?.seats.flatMap((player) => player?.name ?? [])
  await expect.poll(seated).toEqual(['Ada', 'Ben'])
})

test('a game that is tried alone isn’t shown to others', async () => {
  const [ada, ben] = await gather()
  const tried = await ada.start('free_dice', { alone: true })
  // This second table shows when Ben's page has caught up. It was started after the trial, so once
  // it is listed, the missing trial is really hidden and not merely late.
  const table = await ada.start('chess')
  const shown = async (guest: Guest) => (await guest.tables()).map(({ key }) => key.id)
  await expect.poll(() => shown(ben)).toEqual([table])
  expect(await shown(ada)).toEqual([tried, table])
  // the trial ends with the page
  ada.person.close()
  await ada.person.open()
  // The list below is read once, without polling, so the community and the room must be loaded
  // first.
  await ada.person.community(ada.place.communityId)
  await ada.person.ask(core.gameRoomOpen, ada.place)
  expect(await shown(ada)).toEqual([table])
})

test('a table that everybody has left is gone for good', async () => {
  const [ada] = await gather()
  const table = await ada.start('chess')
  await ada.person.ask(core.gameLeave, { ...ada.place, tableId: table })
  ada.person.close()
  await ada.person.open()
  // An empty list proves something only when the room has been opened; before that, it could
  // simply be unread.
  await ada.person.community(ada.place.communityId)
  await ada.person.ask(core.gameRoomOpen, ada.place)
  expect(await ada.tables()).toEqual([])
})

test('a table closes for its players when its starter is banned', async () => {
  const [ada, ben, eve] = await gather()
  const table = await ben.start('chess')
  await eve.sit(table)
  await ada.person.ask(core.removeMember, { ...ada.place, userId: ben.person.id, banned: true })
  await expect.poll(() => eve.tables()).toEqual([])
  expect(await eve.view(table)).toBeUndefined()
})

test('people lose their seats with the right to see the channel, but not while the starter’s page loads a large community again', async () => {
  const [ada, ben, eve] = await gather()
  await addMembers(await crowdOf(300, node), ada.place.communityId, node)
  const table = await ada.start('holdem')
  await ben.sit(table)
  await eve.sit(table)
  // The nickname is set between the backup and the restoring, so the node forgets it. When Ada's
  // page shows her old name again, it has given up its newer copy and loaded the community anew.
  await node.backUp()
  await ada.person.ask(core.setNickname, { ...ada.place, userId: ada.person.id, nickname: 'Queen' })
  await node.restore()
  const nickname = async () => {
    await ada.person.ask(core.sync)
    const { members = [] } = await ada.person.ask(core.membersUpdate, { ...ada.place, token: '' })
    // 300 people of the crowd and the three guests make 303. Until the list is complete the result
    // is false, so the poll can't end with a community that is loaded by half.
    return members.length === 303 && members.find(({ userId }) => userId === ada.person.id)?.name
  }
  await expect.poll(nickname).toBe('Ada')
  const seated = async () => (await ada.view(table))?.seats.flatMap((player) => player?.account ?? [])
  // Read once and not polled: nobody may have lost a seat during the loading, even if they would
  // get it back later.
  expect(await seated()).toEqual([ada, ben, eve].map(({ person }) => person.id))

  const hidden = { kind: 'member', targetId: ben.person.id, allow: 0, deny: ChannelRight.view } as const
  await ada.person.ask(core.setChannelOverwrite, { ...ada.place, ...hidden })
  await expect.poll(seated).toEqual([ada, eve].map(({ person }) => person.id))
})

test('players keep their seats while the community moves, though they don’t all arrive at the same time', async () => {
  const [ada, ben, eve] = await gather()
  const table = await ben.start('holdem')
  await eve.sit(table)
  const { followMoved } = MovedCommunities.prototype
  const slow = vi.spyOn(MovedCommunities.prototype, 'followMoved').mockImplementation(function (
    this: MovedCommunities,
    from,
  ) {
    // Ben runs the table and follows half a second after the others, so for a while Eve has moved
    // and the starter of her table has not.
    const isBen = Reflect.get(from.copy, 'device').accountId === ben.person.id
    setTimeout(() => followMoved.call(this, from), isBen ? 500 : 0)
  })
  const other = await TestNode.start()
  await ada.person.ask(core.moveCommunity, { ...ada.place, serverAddress: other.address })
  // Waits for Ben, who is the last to arrive. The seats are then read without polling, as they
  // must have survived the whole move.
  await expect.poll(async () => (await ben.person.community(ada.place.communityId))?.serverAddress).toBe(other.address)
  slow.mockRestore()
  for (const guest of [ben, eve])
    expect((await guest.view(table))?.seats.flatMap((player) => player?.name ?? [])).toEqual(['Ben', 'Eve'])
  await other.end()
})

test('others can take the seat of a player who has closed the program, and a table without people closes', async () => {
  const [ada, ben, eve] = await gather()
  const [chess, poker] = [await ada.start('chess'), await ada.start('holdem')]
  await ben.sit(chess)
  await ben.sit(poker)
  await eve.sit(chess, { watching: true })
  // Now Ben is alone at the poker table, which therefore empties when his program closes. At the
  // chess table Ada remains, so one table with 1 player is left; Eve, who watches there, isn't
  // counted.
  await ada.person.ask(core.gameLeave, { ...ada.place, tableId: poker })
  ben.person.close()
  const tables = async () => (await eve.tables()).map(({ key, players }) => [key.id, players])
  await expect.poll(tables).toEqual([[chess, 1]])
  await eve.sit(chess)
  const seated = async () => (await eve.view(chess))?.seats.map((player) => player?.name)
  await expect.poll(seated).toEqual(['Ada', 'Eve'])
}, 70_000)

test('others see all changes, even with very fast players and a slow disk', async () => {
  const [ada, ben] = await gather()
  const table = await ada.start('free_dice')
  await ben.sit(table)
  const { write } = Store.prototype
  // The data is written at once, but whoever waits for it gets the answer 20 ms later. Ada rolls
  // every 5 ms, so about four rolls fall into each write, and more than 20 changes must still
  // reach Ben.
  const slow = vi.spyOn(Store.prototype, 'write').mockImplementation(async function (this: Store, ...changes) {
    await write.apply(this, changes)
    await new Promise((resolve) => setTimeout(resolve, 20))
  })
  const seen = async () => (await ben.view(table))?.seq ?? 0
  const before = await seen()
  const restless = setInterval(() => ada.act(table, { t: 'roll', id: 1 }), 5)
  await expect.poll(seen).toBeGreaterThan(before + 20)
  clearInterval(restless)
  slow.mockRestore()
})

/** The header of a PNG, which contains its size. The rest is no picture: nothing here draws it. */
const pngOf = (width: number, height: number, bytes = 200_000) => {
  const png = new Uint8Array(bytes)
  png.set([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0, 0, 0, 13, 0x49, 0x48, 0x44, 0x52])
  // DataView writes the highest byte first unless told otherwise, which is the order PNG uses for
  // its sizes.
  new DataView(png.buffer).setUint32(16, width)
  new DataView(png.buffer).setUint32(20, height)
  // The filling starts behind the header and must come before the next line, whose four bytes at
  // 37 it would overwrite.
  png.fill(7, 33)
  png.set([0x49, 0x44, 0x41, 0x54], 37)
  return png
}

test('the pictures of a table can’t exceed the limits of a game', () => {
  const bounds = new PictureBounds(largestGame)
  // These are 20 and 25 million pixels. One picture may have 24 million, so the first passes alone
  // and the second doesn't.
  const [large, larger] = [pngOf(4000, 5000), pngOf(5000, 5000)]
  // Three pictures make 60 of the 64 million pixels allowed together. The second "a" replaces the
  // first; counted again, it would make 80 million and throw.
  for (const name of ['a', 'b', 'c', 'a']) bounds.add(name, large)
  // The first fails because of the sum, 80 million, and the second because of its own 25 million.
  for (const one of [large, larger]) expect(() => bounds.add('d', one)).toThrow('too big')
  // One million more makes 61, which fits only if the two refused pictures were taken out of the
  // count again.
  bounds.add('d', pngOf(1000, 1000))
  // Just 100 pixels, but 41 MB, so this one fails because of the limit in bytes, which is 40 MB.
  expect(() => bounds.add('e', pngOf(10, 10, 41 * 1024 ** 2))).toThrow('too big')
})

const sheetGame = () => {
  // One sheet of 2 by 2 fields holds the 4 cards. The asset a1 serves as front and back, and the
  // bytes that tests pass along must bear the same name.
  const piece = { kind: 'cards', count: 4, cols: 2, rows: 2, dealEach: 0, color: 0, icon: '' } as const
  const object = { id: 1, x: 10, y: 10, rot: 0, z: 0, locked: false, layer: 'all' } as const
  return JSON.stringify(
    encodeDoc({
      ...emptyDoc,
      name: 'Lanterns',
      assets: [{ id: 'a1', name: 'sheet.png', width: 400, height: 400 }],
      pieces: [{ ...piece, id: 'p1', name: 'Lanterns', asset: 'a1', back: 'a1', shuffle: false, faceDown: false }],
      objects: [{ ...object, kind: { t: 'deck', cards: [], back: 'piece:p1', up: true } }],
    }),
  )
}

test('a game that somebody made can be shared, played with its pictures, saved and continued', async () => {
  const [ada, ben, eve] = await gather()
  const assets = [{ name: 'a1', bytes: pngOf(400, 400) }]
  const packed = await ada.person.ask(core.gamePack, { doc: sheetGame(), assets })
  const brought = await ben.person.ask(core.gameImport, { fileName: 'lanterns.vwgame', bytes: packed })
  const game = JSON.parse(brought)
  // The document names no author, so packing has put in the name of Ada's account, and the import
  // shows it as sharedBy.
  expect(game).toMatchObject({ name: 'Lanterns', sharedBy: 'Ada', mine: false })
  expect((await ben.person.ask(core.gameDoc, { docId: game.id })).assets).toEqual(assets)

  const table = await ben.start(game.id)
  await eve.sit(table)
  const deck = async (guest: Guest, id: number) => (await guest.view(id))?.objects.get(1)?.kind
  const shown = await deck(eve, table)
  // The deck is stored without cards, and the table fills it from the piece. Its last card is
  // field 3 of a sheet with 2 columns and 2 rows, counted from 0, and the word before these
  // numbers is the id by which gameAsset finds the picture.
  const [, picture = ''] = /^asset:(\w+)\/2\/2\/3$/.exec((shown?.t === 'deck' && shown.cards.at(-1)) || '') ?? []
  expect(await eve.person.ask(core.gameAsset, { assetId: picture })).toEqual(assets[0]?.bytes)

  const save = () => ben.person.ask(core.gameSave, { ...ben.place, tableId: table })
  const load = (bytes: Uint8Array) => ada.person.ask(core.gameResume, { ...ada.place, saveBytes: bytes })
  // Saved before Ada has had a seat, so her page must refuse it. The file saved after she sits
  // down is accepted.
  const others = await save()
  expect(new TextDecoder().decode(others)).not.toContain('"objects":{')
  await expect(load(others)).rejects.toThrow('Only people who sat at this table can load it.')
  await ada.sit(table)
  const saveBytes = await save()
  const again = await load(saveBytes)
  expect(await deck(ada, again)).toEqual(shown)
  // Ada runs the loaded table but keeps the third seat, which she had before. Ben and Eve have
  // their seats by name although neither has come to this table yet.
  expect((await ada.view(again))?.seats.map((player) => player?.name)).toEqual(['Ben', 'Eve', 'Ada', undefined])

  // the starter of this table is gone, but another table has the same picture
  await eve.sit(again)
  // Ben may leave only when Eve's page knows the second table, since the picture has to come from
  // there afterwards.
  await expect.poll(() => eve.view(again)).toBeDefined()
  ben.person.close()
  expect(await eve.person.ask(core.gameAsset, { assetId: picture })).toEqual(assets[0]?.bytes)

  // a manipulated file must be refused: once loaded, its table would fail at each start
  const saved = decode(SavedTable, saveBytes)
  // Each case changes one field of a file that loads otherwise. Two seats, for example, are too
  // few for the three people in it.
  for (const changes of [{ seats: 4e9 }, { seats: 2 }, { name: 'Lanterns'.repeat(200) }])
    await expect(load(encode(SavedTable, { ...saved, table: { ...saved.table, ...changes } }))).rejects.toThrow(
      CoreError,
    )
  await expect(load(encode(SavedTable, { ...saved, state: new Uint8Array(50) }))).rejects.toThrow(CoreError)

  // Without its last 100 bytes the package can't be decoded, and the shelf turns any such failure
  // into the same message.
  const cut = packed.slice(0, -100)
  await expect(ada.person.ask(core.gameImport, { fileName: '', bytes: cut })).rejects.toThrow('bad file reference')
  // The header claims 900 million pixels, although the array has just 200,000 bytes. The size is
  // judged by the header, before anything is decoded.
  await expect(
    ada.person.ask(core.gameDocSave, { doc: sheetGame(), assets: [{ name: 'a1', bytes: pngOf(30_000, 30_000) }] }),
  ).rejects.toThrow('The picture is too big.')
})

test('a person who only ran a table takes nobody’s seat when they load it', async () => {
  const [ada, ben, eve] = await gather()
  const duel = JSON.stringify(encodeDoc({ ...emptyDoc, name: 'Duel', maxPlayers: 2 }))
  const { id } = JSON.parse(await ada.person.ask(core.gameDocSave, { doc: duel, assets: [] }))
  const tableId = await ada.start(id)
  await ben.sit(tableId)
  // This frees the first of the two seats, which Eve takes next. Ada's page still runs the table,
  // so it can save it, but in the file both seats belong to others and she comes back as a
  // watcher.
  await ada.person.ask(core.gameLeave, { ...ada.place, tableId })
  await eve.sit(tableId)
  const saveBytes = await ada.person.ask(core.gameSave, { ...ada.place, tableId })
  const again = await ada.person.ask(core.gameResume, { ...ada.place, saveBytes })
  const { seats, watchers } = (await ada.view(again)) ?? {}
  expect([seats, watchers].map((people) => people?.map((player) => player?.name))).toEqual([['Eve', 'Ben'], ['Ada']])
})

test('removing a game deletes its pictures, except those that another game or a table needs', async () => {
  const [ada] = await gather()
  const assets = [{ name: 'a1', bytes: pngOf(400, 400) }]
  // The document brings no id, so the shelf makes up a new one at each save. Two calls give two
  // games, whose common picture is stored once under its digest.
  const save = async () => JSON.parse(await ada.person.ask(core.gameDocSave, { doc: sheetGame(), assets })).id
  const [first, second] = [await save(), await save()]
  const table = await ada.start(second)
  const deck = (await ada.view(table))?.objects.get(1)?.kind
  const [, picture = ''] = /^asset:(\w+)/.exec((deck?.t === 'deck' && deck.back) || '') ?? []
  const isKept = async () => (await ada.person.ask(core.gameAsset, { assetId: picture })) !== undefined
  const remove = (docId: string) => ada.person.ask(core.gameDocRemove, { docId })
  await remove(second)
  await expect(ada.person.ask(core.gameDoc, { docId: second })).rejects.toThrow("that game isn't on this device")
  // Now no game has the picture any more, and the running table alone keeps it. It goes when Ada,
  // the last person there, leaves.
  await remove(first)
  expect(await isKept()).toBe(true)
  await ada.person.ask(core.gameLeave, { ...ada.place, tableId: table })
  expect(await isKept()).toBe(false)
})

test('everybody ends with the same table, even if signals are lost or come twice', async () => {
  const guests = await gather()
  const [ada, ben, eve] = guests
  const table = await ada.start('free_dice')
  await ben.sit(table)
  await eve.sit(table)
  const take = Signals.prototype.deliver
  let count = 0
  const unreliable = vi.spyOn(Signals.prototype, 'deliver').mockImplementation(function (this: Signals, node, signals) {
    const arriving = signals.flatMap((signal) => {
      // Signals that don't belong to tables pass unchanged, so the community itself works as
      // usual.
      if (signal.number !== fromTable.number && signal.number !== toTable.number) return signal
      // The count runs over all pages together: numbers 0, 3, 6 and so on are lost, and the others
      // arrive twice.
      return count++ % 3 === 0 ? [] : [signal, signal]
    })
    return take.call(this, node, arriving)
  })
  const seen = async (guest: Guest) => [...((await guest.view(table))?.objects.values() ?? [])]
  const dice = (await seen(ada)).filter(({ kind }) => kind.t === 'die')
  for (let turn = 0; turn < 20; turn++)
    for (const guest of guests) {
      const { id } = dice[turn % dice.length] ?? { id: 0 }
      // In each turn all three move the same die to the same place, and every other turn leaves
      // the drag unfinished, as does the last, 19.
      await guest.act(table, { t: 'move', id, x: 100 + turn, y: 200, done: turn % 2 === 0 })
      await new Promise((resolve) => setTimeout(resolve, 10))
    }
  // From here on signals arrive normally, and the pages must make up for what they missed without
  // further moves.
  unreliable.mockRestore()
  // Equal views give equal texts, which a set keeps once, so a size of 1 means that nobody
  // differs.
  const all = async () => new Set((await Promise.all(guests.map(seen))).map((objects) => JSON.stringify(objects))).size
  await expect.poll(all).toBe(1)
  // Makes sure that the disturbance really took place, with more than 50 signals of tables.
  expect(count).toBeGreaterThan(50)
})

test('twelve people who all drag something see the same, and slow pages aren’t sent too much', async () => {
  const names = Array.from({ length: 11 }, (_, at) => `Guest ${at}`)
  const guests = await Guest.gather(...(await Person.gather(node, 'Ada', ...names)))
  const [ada, ...others] = guests
  if (!ada) throw new Error('nobody came')
  const table = await ada.startWithPieces(300)
  // ten have a seat, the others watch
  await Promise.all(others.map((guest, at) => guest.sit(table, { watching: at >= 9 })))
  const seen = async (guest: Guest) => JSON.stringify([...((await guest.view(table))?.objects.values() ?? [])])
  const views = async () => new Set(await Promise.all(guests.map(seen)))
  await expect.poll(async () => (await views()).size).toBe(1)

  // The spy only records and lets the signals through. It begins after everybody has the table, so
  // the large first updates don't distort the usual size.
  const sent = vi.spyOn(Signals.prototype, 'send')
  for (let step = 1; step <= 20; step++) {
    const drag = (guest: Guest, at: number) =>
      guest.act(table, { t: 'move', id: at + 1, x: 500 + step, y: 300, done: step === 20 })
    // Ada and the nine seated guests each drag a piece of their own, 1 to 10, from x = 501 to 520.
    await Promise.all(guests.slice(0, 10).map(drag))
    await new Promise((resolve) => setTimeout(resolve, sendEveryMs))
  }
  const isThere = async () => {
    const [view = '', ...different] = await views()
    // Ten pieces at 520 cut the text into 11 parts, and there must be no second, different view.
    return different.length === 0 && view.split('"x":520').length === 11
  }
  await expect.poll(isThere).toBe(true)
  const scope = channelScope(ada.place.communityId, ada.place.channelId)
  // The position in the list of calls also finds the result of a call, so the selection happens
  // within flatMap: a filter before it would shift the positions.
  const updates = sent.mock.calls.flatMap(([, kind, place, value], at) =>
    kind.number === fromTable.number && place === scope
      ? { size: encode(kind.codec, value).length, reached: sent.mock.results[at]?.value }
      : [],
  )
  sent.mockRestore()
  expect(updates.length).toBeGreaterThan(100)
  expect(await Promise.all(updates.map(({ reached }) => reached))).not.toContain(0)
  // everything that is sent to a page until it counts as away fits into its queue at the node
  const usual = updates.reduce((all, { size }) => all + size, 0) / updates.length
  // The usual size times the number of updates that are sent during the longest silence.
  expect((usual * longestSilenceMs) / sendEveryMs).toBeLessThan(mostSignalBytes)
})

test('a manipulated page can’t deceive other pages or read hidden cards', async () => {
  const [ada, ben, cleo] = await gather()
  const { place } = ada
  const scope = channelScope(place.communityId, place.channelId)
  const invite = await ada.person.ask(core.createInvite, { communityId: place.communityId, validDays: 1 })
  const asker = await Stranger.create(node.address)
  const deviceOf = async ({ person }: Guest) => {
    const found = await asker.links.call(node.address, findProfile, { accountId: person.id })
    return found && toKnownProfile(found).profile.devices[0]?.id
  }
  const createLiar = async () => {
    const liar = await Stranger.create(node.address)
    await liar.join(invite)
    await liar.resync()
    liar.listen().catch(() => {})
    return liar
  }
  const adasDevice = await deviceOf(ada)
  const [eve, eva] = [await createLiar(), await createLiar()]
  // Set before the table starts, since the real lines are made from then on, and their run is
  // needed below to imitate one.
  const lines = vi.spyOn(TableLine, 'to')
  const refused = vi.spyOn(console, 'error').mockImplementation(() => {})
  const table = await ada.start('holdem')
  await ben.sit(table)
  await cleo.sit(table)
  const hands = () => Promise.all([ada, ben, cleo].map((guest) => holeOf(guest, table)))
  await expect.poll(async () => (await hands()).every((hand) => hand?.every(Boolean))).toBe(true)
  const before = await hands()

  // eve's manipulated page knows everything about the encrypted lines except their keys
  const ends = lines.mock.calls.map(([, , , , one]) => one)
  const boxesOf = ({ receivedSignals }: Stranger, { number, codec }: typeof toTable) =>
    receivedSignals.flatMap((signal) =>
      signal.number === number ? { ...signal, box: decode(codec, signal.content) } : [],
    )
  // Builds a line with the stranger's own device but with the recorded run and a visit and role of
  // choice. It is undefined while the stranger's copy lacks the community.
  const lineOf = ({ device, copy }: Stranger, account: string, from: string, visit: string, isStarter: boolean) => {
    const community = copy.communities.get(place.communityId)
    const run = ends[0]?.run ?? ''
    return (
      community && TableLine.to({ device }, { community }, account, from, { scope, id: table, run, visit, isStarter })
    )
  }
  // as a watcher it can read what the table sends it, which contains nobody's cards
  const own = lineOf(eve, ada.person.id, adasDevice ?? '', 'own', false)
  const look = { what: 'watch', number: 1, intent: '', seen: 0, picture: '', part: 0 }
  const watching = await own?.seal(TableRequest, look)
  if (watching) await eve.signal(place, toTable, encode(toTable.codec, watching), adasDevice)
  // The stranger also receives boxes meant for others; those that answer its own line bear its
  // visit.
  const answers = () => boxesOf(eve, fromTable).filter(({ box }) => box.visit === 'own')
  await expect.poll(() => answers().length).toBeGreaterThan(0)
  const entries = new Map<string, string>()
  for (const { box } of answers())
    own?.open(box, TableUpdate, ({ changed }) => {
      // Later updates replace earlier values of the same name, as on a real page.
      for (const { name, value = '' } of changed) entries.set(name, value)
    })
  await expect.poll(() => entries.has('poker')).toBe(true)
  const players = [...(viewOf(ada.room, entries, 0).poker?.players.values() ?? [])]
  // All three players must be there, or the empty list of cards in the next check would prove
  // nothing.
  expect(players).toHaveLength(3)
  expect(players.flatMap(({ hole }) => hole).filter(Boolean)).toEqual([])

  // eve's pages send all boxes back, and announce Ada's table as their own
  for (const { box } of boxesOf(eve, fromTable))
    for (const kind of [toTable, fromTable])
      for (const liar of [eve, eva]) await liar.signal(place, kind, encode(kind.codec, box))
  // with a name that is far too long for a list
  const notice = {
    run: 'x',
    kind: 'holdem',
    name: 'Holdem'.repeat(1000),
    seats: 9,
    sitting: [],
    watching: [],
    changes: 0,
  }
  const tell = (liar: Stranger, ...ids: number[]) =>
    liar.signal(
      place,
      tablesHere,
      encode(tablesHere.codec, { tables: ids.map((id) => ({ ...notice, id })), asks: false }),
    )
  for (const [liar, another] of [
    [eve, 7],
    [eva, 8],
  ] as const) {
    await tell(liar, another)
    // Repeats the first announcement with Ada's id added. It replaces the earlier one, so each of
    // the two strangers has two tables listed, not three.
    await tell(liar, table, another)
  }
  // their tables are listed beside Ada's, and replace none
  for (const guest of [ada, ben, cleo]) {
    const hosts = async () => (await guest.tables()).map(({ hostName }) => hostName)
    // Two tables from each of the two strangers make four, and both are shown as Eve.
    await expect.poll(hosts).toEqual(['Ada', 'Eve', 'Eve', 'Eve', 'Eve'])
    const listed = async () => (await guest.tables())[0]
    await expect.poll(listed).toMatchObject({ key: { id: table }, players: 3, joined: true })
  }
  expect(await hands()).toEqual(before)

  // Cleo finds her table, although the false one is announced first when she opens her page again
  cleo.person.close()
  await cleo.person.open()
  await cleo.person.community(place.communityId)
  await tell(eve, table)
  await cleo.person.ask(core.gameRoomOpen, place)
  // Searches by host, since the false table was announced with the same id, and takes the id from
  // Cleo's own list. The result is 0 until Ada's table is there.
  const cleosTable = async () => (await cleo.tables()).find(({ hostName }) => hostName === 'Ada')?.key.id ?? 0
  await expect.poll(async () => holeOf(cleo, await cleosTable())).toEqual(before[2])

  // a thousand visits of one person leave room for other people
  const visits = Array.from({ length: 1000 }, (_, at) =>
    encode(toTable.codec, { number: 1, id: table, visit: `${at}`, box: new Uint8Array() }),
  )
  await Promise.all(visits.map((visit) => eve.signal(place, toTable, visit, adasDevice)))
  // Leaving and sitting down again makes Ada's page admit Cleo anew, after the thousand visits
  // have come in.
  await cleo.person.ask(core.gameLeave, { ...place, tableId: await cleosTable() })
  await cleo.sit(await cleosTable())
  refused.mockRestore()
  lines.mockRestore()
})
