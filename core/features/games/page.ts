/** The page's operations for games: tables on this and other devices, and the games that are stored here. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { builtInGames, GameInfo } from '../../../src/games/model/games'
import { flag, fromJson, mostItems, shape, whole } from '../../../src/games/model/json'
import { channelScope } from '../../model/kind'
import type { Session } from '../../page/session'
import { allTablesIn } from './all_tables'
import { gameShelfOf } from './game_shelf'
import { hintScreens } from './hints'
import { tablesHere } from './model'
import { remoteTablesOf } from './remote_tables'
import { packTable, unpackTable } from './saved_table'
import { tableHostOf } from './table_host'

interface TableChannel {
  readonly communityId: string
  readonly channelId: string
}

/**
 * Hosted and remote tables are both looked up by this scope and a table id, so each lookup has to
 * build the scope here. A place may carry more fields, such as `tableId`; they are ignored.
 */
const scopeOf = ({ communityId, channelId }: TableChannel) => channelScope(communityId, channelId)

/** A table that this device runs, and that the person uses. */
const hostedAt = (session: Session, place: TableChannel & { readonly tableId: number }) =>
  tableHostOf(session).findAndReveal(scopeOf(place), place.tableId)

/** A table that another device runs. */
const remoteAt = (session: Session, place: TableChannel & { readonly tableId: number }) => {
  const table = remoteTablesOf(session).find(scopeOf(place), place.tableId)
  // For operations that can't go on without the table. Leaving and viewing call `find` themselves,
  // because there a missing table is no error.
  if (!table) throw new CoreError('the game connection is closed')
  return table
}

const roomText = (session: Session, place: TableChannel) => {
  // screens refuse a list with more tables than this
  const shown = allTablesIn(session, scopeOf(place)).slice(0, mostItems)
  // `players` counts only those who sit, while `joined` is also true for a watcher. With two
  // people sitting and one watching at four seats, the watcher gets 2 of 4 players and `joined`
  // true.
  const tables = shown.map(({ id, kind, name, seats, sitting, watching, starter }) => ({
    id,
    name,
    kind,
    players: sitting.length,
    maxPlayers: seats,
    hostName: session.nameOf(place.communityId, starter),
    joined: [...sitting, ...watching].includes(session.me),
  }))
  return JSON.stringify({ tables })
}

const StartOptions = shape({ alone: flag() })
/** Part of every intent: the `seq` of the view that the person saw when they acted. */
const Seen = shape({ seen: whole() })

/**
 * Operations on an existing table look among this device's tables first. Only if it isn't there do
 * they turn to the device that runs it.
 */
const serveTables = (table: OperationTable<Session>) => {
  table.serve(core.gameCheck, ({ communityId }, session) => session.nodeOf(communityId) !== undefined)
  table.serve(core.gameRoomOpen, async (place, session) => {
    await tableHostOf(session).loaded
    const { node } = session.community(place.communityId)
    // asking would show that an invisible person is here: their page waits until the tables' next heartbeats
    if (session.signals.isHiddenIn(scopeOf(place))) return
    await session.signals.send(node, tablesHere, scopeOf(place), { tables: [], asks: true })
  })
  // nothing to end: the list of tables is kept up to date anyway
  table.serve(core.gameRoomClose, () => {})
  table.serve(core.gameRoom, (place, session) => roomText(session, place))
  // A built-in game wins over one on the shelf with the same id, and starts without a `doc`. For
  // other ids the shelf is searched, and an id that is in neither place is refused before any
  // table is started.
  table.serve(core.gameStart, async ({ gameId, options, ...place }, session) => {
    const builtIn = builtInGames.find(({ id }) => id === gameId)
    const shelf = gameShelfOf(session)
    const doc = builtIn ? undefined : await shelf.find(gameId)
    const info = builtIn ?? shelf.infos.find(({ id }) => id === gameId)
    if (!info) throw new CoreError("that game isn't on this device")
    return tableHostOf(session).start(scopeOf(place), info, doc, fromJson(StartOptions, options).alone)
  })
  // At a table of this device the person joins at once. Otherwise the starter's page gets "sit" or
  // "watch" as a request, which `HostedTable.do` turns into the same `join`, and the operation
  // lasts until `ask` settles.
  table.serve(core.gameSeat, async ({ watching, ...place }, session) => {
    const hosted = hostedAt(session, place)
    if (hosted) return hosted.join(session.me, { watch: watching })
    await remoteAt(session, place).ask(watching ? 'watch' : 'sit')
  })
  table.serve(core.gameLeave, async (place, session) => {
    const hosted = hostedAt(session, place)
    if (hosted) return tableHostOf(session).leave(hosted)
    // if the table has closed, there is nothing to leave
    const table = remoteTablesOf(session).find(scopeOf(place), place.tableId)
    if (table) await remoteTablesOf(session).leave(table)
  })
  // Gives undefined, and no error, if neither this device nor another one has the table.
  table.serve(core.gameTable, (place, session) => {
    const hosted = hostedAt(session, place)
    return hosted ? hosted.view : remoteTablesOf(session).find(scopeOf(place), place.tableId)?.view
  })
  table.serve(core.gameAct, ({ intent, ...place }, session) => {
    // Only `seen` is read here. The whole text is passed on, and `HostedTable.act` decodes the
    // intent itself, after checking its length.
    const { seen } = fromJson(Seen, intent)
    const hosted = hostedAt(session, place)
    // A refused move at this device's own table throws straight to the caller.
    if (hosted) return hosted.act(session.me, intent, seen)
    const table = remoteAt(session, place)
    if (table.isAway) throw new CoreError('the game connection is closed')
    // Not awaited, so the operation ends before the starter has answered. A later refusal can't
    // reach the caller any more, so its message goes to the screen as a notice for this table.
    table
      .ask('act', { intent, seen })
      .catch((error) => hintScreens(session, 'notice', scopeOf(place), place.tableId, error.message))
  })
  table.serve(core.gameSave, async (place, session) => {
    const hosted = hostedAt(session, place)
    // Only the device that runs a table has its full state; a visitor has just their own view. So
    // nobody else can save it, even while sitting there.
    if (!hosted) throw new CoreError('Not in that game room.')
    return packTable(session, hosted.saveForFile())
  })
  // The file is unpacked before `resume` is called, so a file that can't be unpacked starts no
  // table.
  table.serve(core.gameResume, async ({ saveBytes, ...place }, session) =>
    tableHostOf(session).resume(scopeOf(place), await unpackTable(session, saveBytes)),
  )
}

/**
 * Each list of games, and each imported game, goes through this before it becomes JSON, so that
 * screens get the same form everywhere.
 */
const toPlain = (info: GameInfo) => GameInfo.write(info)

const serveShelf = (table: OperationTable<Session>) => {
  table.serve(core.gameCatalog, () => JSON.stringify(builtInGames.map(toPlain)))
  table.serve(core.gameLibrary, (_args, session) => JSON.stringify(gameShelfOf(session).infos.map(toPlain)))
  table.serve(core.gameImport, async ({ bytes }, session) =>
    JSON.stringify(toPlain(await gameShelfOf(session).importPackage(bytes))),
  )
  table.serve(core.gameDoc, ({ docId }, session) => gameShelfOf(session).open(docId))
  table.serve(core.gameDocSave, ({ doc, assets }, session) => gameShelfOf(session).save(doc, assets))
  table.serve(core.gameDocRemove, async ({ docId }, session) => {
    // `host.pictures` may only be read once the stored tables are loaded. Earlier, the pictures of
    // a table not yet loaded would be missing from it, and could be removed along with the game.
    const host = tableHostOf(session)
    await host.loaded
    // tables that are still being played need their pictures
    await gameShelfOf(session).remove(docId, host.pictures)
  })
  table.serve(core.gamePack, ({ doc, assets }, session) => gameShelfOf(session).pack(doc, assets))
  // The shelf is asked first. Other devices are asked only for a picture that it doesn't have, as
  // that means fetching it in parts.
  table.serve(
    core.gameAsset,
    async ({ assetId }, session) =>
      (await gameShelfOf(session).picture(assetId)) ?? (await remoteTablesOf(session).picture(assetId)),
  )
}

export const serveGames = (table: OperationTable<Session>) => {
  serveTables(table)
  serveShelf(table)
}

/**
 * Called for its effect alone. Without it, signals about tables would find no listener until the
 * first operation that needs one of the two.
 */
export const listenForGames = (session: Session) => {
  // both listen from their creation on
  tableHostOf(session)
  remoteTablesOf(session)
}
