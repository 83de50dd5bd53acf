/**
 * The process of the home node, to which many people's pages connect. If a host has started it, it ends some minutes after the
 * last page has disconnected; `npm run node` starts one that stays.
 */
import { randomInt } from 'node:crypto'
import { statSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { announceServing, lockDirectory, servingProcess } from '../../host/system/data_directory'
import { readFileIfThere, replaceFile } from '../../host/system/files'
import {
  defaultAddress,
  groupAddress,
  groupDirectory,
  nodeDirectory,
  noteGroupAddress,
} from '../../host/system/node_process'
import { isDiskFull, Reserve } from '../../host/system/reserve'
import { runProgram, StartProblem } from '../../host/system/start_problem'
import { showCalls } from '../../src/core_bridge/trace'
import { serveFeatures } from '../features/on_node'
import { httpPaths } from '../features/over_http'
import { Accounts } from './accounts'
import { openDatabase } from './database'
import { HomeNode } from './home_node'
import { tellNode } from './operator'
import { NodeServer } from './server'
import { settingsFrom } from './settings'

const lingerMs = 5 * 60_000
/** Systems give higher port numbers to outgoing connections. One of these could take the node's port while it isn't running. */
const portRange = [20_000, 32_000] as const

/** When this program was built; undefined while that is happening. */
const builtAt = () => statSync(import.meta.filename, { throwIfNoEntry: false })?.mtimeMs

const openData = (reserve: Reserve, directory: string) => {
  try {
    return reserve.runAlsoWhenFull(() => openDatabase(directory))
  } catch (error) {
    if (isDiskFull(error) || !(error instanceof Database.SqliteError)) throw error
    throw new StartProblem(
      `The home node's data in ${directory} can't be read (${error.message}). Put a backup of this folder in its place.`,
    )
  }
}

await runProgram(async () => {
  const settings = settingsFrom(process.env)
  // what follows `npm run node`: "--stay", which `scripts/start.mjs` adds, or a command; nothing if a host has started the node
  const words = process.argv.slice(3)
  const stays = words.includes('--stay')
  const directory = words.length > 0 ? groupDirectory(settings.publicAddress) : nodeDirectory()
  if (words.length > 0 && !stays) return console.log(await tellNode(directory, words))
  const reserve = new Reserve(directory)
  const running = servingProcess(directory)
  if (running && stays) {
    const { address, pid } = running
    throw new StartProblem(
      `A home node is already running at ${address}. If Velwyn started it, it ends five minutes after Velwyn was closed. To go on now, close Velwyn and end process ${pid}.`,
    )
  }
  // race: two hosts may each have started a node at the same moment
  if (running || !reserve.runAlsoWhenFull(() => lockDirectory(directory))) return
  const server = new NodeServer()

  // accounts and invitations contain this address, so the port stays the same from the first start on
  const portFile = join(directory, 'port')
  let port = Number(process.env.VELWYN_NODE_PORT || readFileIfThere(portFile) || 0)
  if (port !== 0 && !(await server.listen(port, '127.0.0.1'))) {
    throw new StartProblem(
      `Port ${port}, which the home node's accounts know, is in use by another program: end that one first.`,
    )
  }
  while (port === 0) {
    const free = randomInt(...portRange)
    if (await server.listen(free, '127.0.0.1')) port = free
  }

  // no `await` from here on: connections are accepted already, but get no answer before `server.serve`
  showCalls(process.env.VELWYN_LOG)
  const address = settings.publicAddress || defaultAddress(directory, port)
  reserve.watch()
  const database = openData(reserve, directory)
  const formerAddress = groupAddress(directory)
  if (formerAddress && formerAddress !== address && new Accounts(database).hasAny) {
    throw new StartProblem(
      `People know this node as ${formerAddress} and couldn't sign in at ${address}. Leave VELWYN_URL out, and it goes on as before. For the new name start a second node, with a folder (VELWYN_NODE_DIR) and a port (VELWYN_NODE_PORT) of its own: communities and accounts can move there.`,
    )
  }
  reserve.runAlsoWhenFull(() => replaceFile(portFile, String(port)))
  const node = reserve.runAlsoWhenFull(() => new HomeNode(database, address, settings))
  serveFeatures(node)
  server.serve(node, httpPaths)
  reserve.runAlsoWhenFull(() => announceServing(directory, address, port))
  if (stays) {
    reserve.runAlsoWhenFull(() => noteGroupAddress(directory, address))
    console.log(`The home node is at ${address}. Its data is in ${directory}`)
  }
  node.relay.prepare(join(import.meta.dirname, 'relay.js'), settings.voicePort)

  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => process.exit(0))
  if (stays) return
  const built = builtAt()
  setInterval(() => {
    // an old program ends after an update; hosts that still need a node start the new one
    const isOld = (builtAt() ?? built) !== built
    if (isOld || server.idleMs > lingerMs) process.exit(0)
  }, 1000)
})
