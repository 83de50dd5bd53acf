/** People who play at the tables of a voice channel, each with their own core. */
import { setTimeout as wait } from 'node:timers/promises'
import * as core from '../src/core_bridge/core'
import { emptyDoc, encodeDoc } from '../src/games/model/documents'
import { decodeRoomView } from '../src/games/model/games'
import { encodeIntent, type GameIntent } from '../src/games/model/intents'
import { decodeTableView } from '../src/games/model/table_view'
import { type Person, Room } from './core_people'

/** A person in a voice channel, and what they can do at its game tables. */
export class Guest {
  constructor(
    readonly person: Person,
    readonly place: { readonly communityId: string; readonly channelId: string },
  ) {}

  /** Creates a community with a voice channel and adds all these people. */
  static async gather(owner: Person, ...others: readonly Person[]) {
    const { communityId } = await Room.create(owner)
    const lounge = { communityId, name: 'Lounge', isPrivate: false, roleIds: [] }
    const channelId = await owner.ask(core.createVoiceChannel, lounge)
    await new Room(communityId, channelId).addMembers(owner, ...others)
    for (const person of others) await person.community(communityId)
    return [owner, ...others].map((person) => new Guest(person, { communityId, channelId }))
  }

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

  start(gameId: string, options = {}) {
    return this.person.ask(core.gameStart, { ...this.place, gameId, options: JSON.stringify(options) })
  }

  /** Creates a game with this many pieces and starts it. Returns the table's id. */
  async startWithPieces(pieces: number) {
    const token = { t: 'token', image: '', size: 40, label: '', color: 0xff00aa00, disc: true } as const
    const objects = Array.from({ length: pieces }, (_, at) => {
      const position = { x: at, y: at, rot: 0, z: at, locked: false, layer: 'all' } as const
      return { ...position, id: at + 1, kind: token }
    })
    const doc = JSON.stringify(encodeDoc({ ...emptyDoc, name: 'Meadow', maxPlayers: 10, objects }))
    const { id } = JSON.parse(await this.person.ask(core.gameDocSave, { doc, assets: [] }))
    return this.start(id)
  }

  /** Takes a seat or watches, as soon as this person's page knows the table. */
  async sit(tableId: number, { watching = false } = {}) {
    while (!(await this.tables()).some(({ key }) => key.id === tableId)) await wait(5)
    await this.person.ask(core.gameSeat, { ...this.place, tableId, watching })
  }

  async act(tableId: number, intent: GameIntent) {
    const seen = (await this.view(tableId))?.seq
    const text = JSON.stringify(Object.assign({ seen }, encodeIntent(intent)))
    await this.person.ask(core.gameAct, { ...this.place, tableId, intent: text })
  }
}
