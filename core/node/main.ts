/**
 * The home node as a process: many people's pages deal with it. One that a host started ends some minutes after its last
 * page has gone; `npm run node` runs one that stays.
 */
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { announceServing, whoAnswers } from '../../host/data_directory'
import { readFileIfThere, replaceFile } from '../../host/files'
import { nodeDirectory } from '../../host/home_node'
import { runProgram, StartProblem } from '../../host/start_problem'
import { openDatabase } from './database'
import { HomeNode } from './home_node'
import { NodeServer } from './server'
import { settingsFrom } from './settings'

const lingerMs = 5 * 60_000

/** Nothing while it is being built. */
const builtAt = () => statSync(import.meta.filename, { throwIfNoEntry: false })?.mtimeMs

await runProgram(async () => {
  const directory = nodeDirectory()
  if (await whoAnswers(directory)) return
  const stays = process.argv.includes('--stay')
  const server = new NodeServer()

  // accounts and invitations name this address, so it is kept from the first start on
  const portFile = join(directory, 'port')
  const wanted = Number(process.env.VELWYN_NODE_PORT || readFileIfThere(portFile) || 0)
  try {
    await server.listen(wanted, '127.0.0.1')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    throw new StartProblem(`Port ${wanted}, which the home node's accounts know, is in use by another program.`)
  }
  replaceFile(portFile, String(server.port))

  const settings = settingsFrom(process.env)
  const address = settings.publicAddress || `http://127.0.0.1:${server.port}`
  server.serve(new HomeNode(openDatabase(directory), address, settings))
  announceServing(directory, address, server.port)
  if (stays) console.log(`The home node is at ${address}`)

  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => process.exit(0))
  if (stays) return
  const built = builtAt()
  setInterval(() => {
    // after an update the hosts that still need a node start the new one
    const isOld = (builtAt() ?? built) !== built
    if (isOld || server.idleMs > lingerMs) process.exit(0)
  }, 1000)
})
