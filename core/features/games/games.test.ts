import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { decodeRoomView } from '../../../src/games/model/games'
import { encodeIntent, type GameIntent } from '../../../src/games/model/intents'
import { decodeTableView } from '../../../src/games/model/table_view'
import { Person, Room, TestNode } from '../../../tests/core_people'

let node: TestNode

beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/** Somebody who sits at the tables of one voice channel. */
class Guest {
  constructor(
    readonly person: Person,
    readonly place: { readonly communityId: string; readonly channelId: string },
  ) {}

  get room() {
    return { community: this.place.communityId, channel: this.place.channelId }
  }

  async tables() {
    return decodeRoomView(this.room, await this.person.ask(core.gameRoom, this.place)).tables
  }

  async view(tableId: number) {
    const text = await this.person.ask(core.gameTable, { ...this.place, tableId })
    return text === undefined ? undefined : decodeTableView(this.room, text, '')
  }

  start(gameId: string) {
    return this.person.ask(core.gameStart, { ...this.place, gameId, options: '{}' })
  }

  async sit(tableId: number, watching = false) {
    await expect.poll(async () => (await this.tables()).some(({ key }) => key.id === tableId)).toBe(true)
    await this.person.ask(core.gameSeat, { ...this.place, tableId, watching })
  }

  async act(tableId: number, intent: GameIntent) {
    const seen = (await this.view(tableId))?.seq
    const text = JSON.stringify(Object.assign({ seen }, encodeIntent(intent)))
    await this.person.ask(core.gameAct, { ...this.place, tableId, intent: text })
  }
}

const gather = async () => {
  const people = await Person.gather(node, 'Ada', 'Ben', 'Eve')
  const [owner, ...others] = people
  const { communityId } = await Room.create(owner)
  const lounge = { communityId, name: 'Lounge', isPrivate: false, roleIds: [] }
  const channelId = await owner.ask(core.createVoiceChannel, lounge)
  await new Room(communityId, channelId).bring(owner, ...others)
  for (const person of others) await person.community(communityId)
  return people.map((person) => new Guest(person, { communityId, channelId })) as [Guest, Guest, Guest]
}

test('two people play chess while a third one watches', async () => {
  const [ada, ben, eve] = await gather()
  const table = await ada.start('chess')
  await ben.sit(table)
  await eve.sit(table, true)
  expect(await ben.tables()).toMatchObject([{ kind: 'chess', players: 2, hostName: 'Ada', joined: true }])
  const names = (await eve.view(table))?.seats.map((player) => player?.name)
  expect(names).toEqual(['Ada', 'Ben'])
  const guests = [ada, ben, eve]
  const views = () => Promise.all(guests.map((guest) => guest.view(table)))
  const white = (await ada.view(table))?.chess?.legal.size ? [ada, ben] : [ben, ada]
  await white[0]?.act(table, { t: 'chess', from: 'e2', to: 'e4' })
  await expect.poll(async () => (await views()).map((view) => view?.chess?.san)).toEqual([['e4'], ['e4'], ['e4']])
  await white[1]?.act(table, { t: 'chess', from: 'e7', to: 'e5' })
  await expect.poll(async () => (await views()).every((view) => view?.chess?.san.length === 2)).toBe(true)
})

test('a poker hand goes on where it stood when the starter opens the page again', async () => {
  const [ada, ben, eve] = await gather()
  const table = await ada.start('holdem')
  await ben.sit(table)
  await eve.sit(table)
  const hole = async (guest: Guest) => {
    const view = await guest.view(table)
    const seat = view?.seats.findIndex((player) => player?.slot === view.you) ?? -1
    return view?.poker?.players.get(seat)?.hole
  }
  await expect.poll(async () => (await hole(ben))?.every(Boolean)).toBe(true)
  const before = await hole(ben)
  const bens = await ben.view(table)
  // nobody is sent what another holds
  expect([...(bens?.poker?.players ?? [])].filter(([, { hole }]) => hole.some(Boolean))).toHaveLength(1)
  ada.person.close()
  const isAway = async () => (await ben.view(table))?.hostAway
  await expect
    .poll(async () => {
      if (!(await isAway())) await ben.act(table, { t: 'poker', move: 'fold', amount: 0 })
      return isAway()
    })
    .toBe(true)
  await ada.person.open()
  await expect.poll(isAway, { timeout: 20_000 }).toBe(false)
  expect(await hole(ben)).toEqual(before)
  expect((await ada.view(table))?.poker?.hand).toBe(bens?.poker?.hand)
})
