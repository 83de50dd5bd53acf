/** A table that runs in this page, with one person and simulated players. */
import { CoreError } from '../../core_bridge/native_core'
import type { TableKey, TableSummary } from '../model/games'
import type { GameIntent } from '../model/intents'
import type { Random } from '../model/random'
import type { Player } from '../model/table_view'
import type { GameTable, TableSetting } from '../rules/table'
import { makeTable } from '../rules/tables'
import { strategies } from './simulated_players'

/** The person at this device. Simulated players have the slots from 2 on. */
export const me: Player = { slot: 1, account: 'me', name: 'Robin' }

/** How long a simulated player thinks. */
const thinkingMs = 900

export class LocalTable {
  readonly #table: GameTable
  readonly #thoughts = new Map<number, ReturnType<typeof setTimeout>>()

  constructor(
    readonly setting: Pick<TableSetting, 'key' | 'kind' | 'name' | 'seats' | 'doc'>,
    private readonly random: Random,
    private readonly announce: (key: TableKey) => void,
  ) {
    this.#table = makeTable({
      ...setting,
      random,
      host: me.slot,
      encrypted: true, // nothing leaves this page
      practice: true, // moves can be taken back, and no clock ends the game
      changed: () => this.#changed(),
    })
    this.#table.open()
    this.#wakePlayers()
  }

  get key() {
    return this.setting.key
  }

  get view() {
    return this.#table.viewFor(me.slot)
  }

  get summary(): TableSummary {
    const { key, kind, name } = this.setting
    const { seats, watchers } = this.#table
    return {
      key,
      kind,
      name,
      players: seats.filter(Boolean).length,
      maxPlayers: seats.length,
      hostName: seats.find((player) => player?.slot === me.slot)?.name ?? '',
      joined: [...seats, ...watchers].some((player) => player?.slot === me.slot),
    }
  }

  join(watch: boolean) {
    this.#table.join(me, { watching: watch })
  }

  act(intent: GameIntent, seenSeq: number) {
    this.#try(me.slot, intent, seenSeq)
  }

  close() {
    this.#table.close()
    for (const thought of this.#thoughts.values()) clearTimeout(thought)
  }

  #changed() {
    this.#wakePlayers()
    this.announce(this.key)
  }

  /** Ignores refused moves: the table stays as it was. */
  #try(slot: number, intent: GameIntent, seenSeq: number) {
    try {
      this.#table.act(slot, intent, seenSeq)
    } catch (error) {
      if (!(error instanceof CoreError)) throw error
    }
  }

  /** After each change, every simulated player decides again what to do. */
  #wakePlayers() {
    const think = strategies[this.setting.kind]
    if (!think) return
    for (const player of this.#table.seats) {
      if (!player || player.slot === me.slot) continue
      const { slot } = player
      clearTimeout(this.#thoughts.get(slot))
      const decide = () => {
        const view = this.#table.viewFor(slot)
        const intent = think(view, this.random)
        if (intent) this.#try(slot, intent, view.seq)
      }
      this.#thoughts.set(slot, setTimeout(decide, thinkingMs))
    }
  }
}
