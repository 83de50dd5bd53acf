/** The tables that were started on this device. Its page runs each of them until everybody has left. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { type GameInfo, kindToWire } from '../../../src/games/model/games'
import { part } from '../../../src/platform/part'
import { parseScope } from '../../model/kind'
import { channel } from '../../model/rows'
import type { Session } from '../../page/session'
import { under } from '../../page/store'
import { Throttle } from '../../page/throttle'
import { voiceRoom } from '../voice/model'
import { gameShelfOf, type StoredDoc } from './game_shelf'
import { hintScreens } from './hints'
import { HostedTable, StoredTable, tableKey, tablesKey } from './hosted_table'
import { heartbeatMs, mostTables, newTableId, tablesHere, toTable } from './model'
import { onReadersChanged } from './readers'

const listPauseMs = 300
const reachCheckMs = 1000
/** Notes that a channel was sent a list, but not which. */
const unknownList = ''

class TableHost {
  readonly #tables = new Map<string, HostedTable>()
  readonly loaded: Promise<void>
  /** The list that each channel was last sent, as JSON without the numbers of changes. */
  readonly #sentLists = new Map<string, string>()
  readonly #throttle: Throttle
  /** Channels in which the person has used a table of this device since the page was opened. */
  readonly #usedScopes = new Set<string>()
  #lastStart = 0

  constructor(private readonly session: Session) {
    this.#throttle = new Throttle(session, listPauseMs)
    this.loaded = this.#load()
    session.signals.on(toTable, (received) => {
      if (!this.#isHidden(received.scope)) this.find(received.scope, received.value.id)?.handle(received)
    })
    session.signals.on(tablesHere, ({ scope, value }) => value.asks && this.#sendListSoon(scope))
    // the node also sends this when the page is online again: others may have dropped its tables meanwhile
    session.signals.on(voiceRoom, ({ scope }) => this.#sendListSoon(scope))
    onReadersChanged(session, (communityId) => this.#removeNonReaders(communityId))
    session.every(heartbeatMs, () => this.#sendHeartbeats())
    session.every(reachCheckMs, () => {
      for (const table of this.#tables.values()) table.followReach(this.#canBeReached(table))
    })
    session.own(() => {
      for (const table of this.#tables.values()) table.dispose()
    })
  }

  find(scope: string, id: number) {
    return this.#tables.get(`${scope}:${id}`)
  }

  /** Finds a table that the person uses. Even if they are invisible, others see their tables in this channel from now on. */
  findAndReveal(scope: string, id: number) {
    const table = this.find(scope, id)
    if (table && !table.isAlone) this.#becomeVisible(scope)
    return table
  }

  in(scope: string) {
    return [...this.#tables.values()].filter((table) => table.scope === scope)
  }

  /** The digests of all pictures that tables here show. */
  get pictures() {
    return [...this.#tables.values()].flatMap((table) => table.pictures)
  }

  async start(scope: string, { kind, name, maxPlayers }: GameInfo, stored: StoredDoc | undefined, alone: boolean) {
    const { doc = '', pictures = [] } = stored ?? {}
    return this.#open({
      scope,
      id: newTableId(),
      kind: kindToWire(kind),
      name,
      game: { encrypted: this.#isEncrypted(scope), doc, pictures },
      seats: maxPlayers,
      people: [this.session.me],
      state: '',
      alone,
    })
  }

  /**
   * Continues a saved table as a new one. People who sat there have their seats again if they can see this channel, but until
   * they come others may take them.
   */
  async resume(scope: string, saved: StoredTable) {
    const game = { ...saved.game, encrypted: this.#isEncrypted(scope) }
    const id = await this.#open({ ...saved, scope, id: newTableId(), game, alone: false })
    const table = this.find(scope, id)
    table?.markAllGone()
    table?.removeNonReaders()
    // if this person had no seat, they only watch
    table?.join(this.session.me, { watch: true })
    return id
  }

  async leave(table: HostedTable) {
    table.leave(this.session.me)
    await this.#closeDeserted(table)
  }

  #becomeVisible(scope: string) {
    const wasHidden = this.#isHidden(scope)
    this.#usedScopes.add(scope)
    if (wasHidden) this.#sendListSoon(scope)
  }

  /** The tables of somebody invisible wait until they use one, as if this device were offline. */
  #isHidden(scope: string) {
    return this.session.signals.isHiddenIn(scope) && !this.#usedScopes.has(scope)
  }

  #canBeReached({ scope }: HostedTable) {
    const node = this.session.nodeOf(parseScope(scope).communityId)
    return node?.sync.isCurrent === true && !this.#isHidden(scope)
  }

  async #open(stored: StoredTable) {
    await this.loaded
    if (this.in(stored.scope).length >= mostTables)
      throw new CoreError("You've already started too many tables in this channel.")
    // two tables may be started in the same millisecond
    this.#lastStart = Math.max(Date.now(), this.#lastStart + 1)
    const table = this.#add(stored, tableKey(stored, this.#lastStart))
    await table.store()
    if (!stored.alone) this.#becomeVisible(stored.scope)
    this.#sendList(stored.scope)
    return stored.id
  }

  #add(stored: StoredTable, storeKey: string) {
    const table = new HostedTable(this.session, stored, storeKey)
    this.#tables.set(`${stored.scope}:${stored.id}`, table)
    table.onListChange = () => this.#updateList(stored.scope)
    return table
  }

  async #load() {
    // the names of players come from their communities
    await this.session.loaded
    await gameShelfOf(this.session).loaded
    for (const { key, value } of await this.session.store.range(under(tablesKey), StoredTable)) {
      if (this.session.ended) return
      try {
        this.#add(value, key)
        hintScreens(this.session, 'room', value.scope)
      } catch (error) {
        // skip a damaged table, and load the others
        console.error(error)
      }
    }
  }

  #isEncrypted(scope: string) {
    const { communityId, channelId = '' } = parseScope(scope)
    const row = this.session.community(communityId).community.get(channel, channelId)
    return !row || row.encrypted
  }

  #removeNonReaders(communityId: string) {
    for (const table of this.#tables.values())
      if (parseScope(table.scope).communityId === communityId) table.removeNonReaders()
  }

  async #closeDeserted(table: HostedTable) {
    if (!table.isDeserted) return
    this.#tables.delete(`${table.scope}:${table.id}`)
    await table.close()
    await gameShelfOf(this.session).dropPictures(table.pictures, this.pictures)
    this.#sendList(table.scope)
  }

  /** Closes tables without people, and sends the list to the channel if it has changed. */
  #updateList(scope: string) {
    for (const table of this.in(scope)) this.#closeDeserted(table).catch(console.error)
    const list = JSON.stringify(this.#noticesIn(scope).map((notice) => ({ ...notice, changes: 0 })))
    if (list === (this.#sentLists.get(scope) ?? '[]')) return
    this.#sentLists.set(scope, list)
    this.#sendListSoon(scope)
  }

  /** The tables that other people see. */
  #noticesIn(scope: string) {
    return this.in(scope).flatMap(({ isAlone, notice }) => (isAlone ? [] : notice))
  }

  /** Waits for the stored tables: a page that has just been opened is asked for its list before it has read them. */
  async #sendListSoon(scope: string) {
    await this.loaded
    this.#throttle.run(scope, () => this.#sendList(scope))
  }

  #sendHeartbeats() {
    for (const scope of new Set([...this.#tables.values()].map((table) => table.scope))) this.#sendList(scope)
    for (const table of this.#tables.values()) {
      if (this.#isHidden(table.scope)) table.pause()
      else table.checkPresence()
      // stores the clocks, which continue from there when the page is opened again
      table.store().catch(console.error)
    }
  }

  #sendList(scope: string) {
    hintScreens(this.session, 'room', scope)
    if (this.#isHidden(scope)) return
    const tables = this.#noticesIn(scope)
    // an empty list is only of use after one with tables
    if (tables.length === 0 && !this.#sentLists.has(scope)) return
    if (tables.length === 0) this.#sentLists.delete(scope)
    else if (!this.#sentLists.has(scope)) this.#sentLists.set(scope, unknownList)
    const node = this.session.nodeOf(parseScope(scope).communityId)
    if (node) this.session.signals.send(node, tablesHere, scope, { tables, asks: false })
  }
}

export const tableHostOf = part((session: Session) => new TableHost(session))
