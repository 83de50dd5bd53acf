/** Finds this machine's home node, or starts it: every host shares the same one, and it outlives the host that started it. */
import { spawn } from 'node:child_process'
import { closeSync, existsSync, mkdirSync, openSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isOnThisMachine } from '../../src/platform/this_machine'
import { prepareDirectory, whoServes } from './data_directory'
import { readFileIfThere, replaceFile } from './files'
import { StartProblem } from './start_problem'

export const nodeDirectory = () => prepareDirectory('VELWYN_NODE_DIR', 'velwyn-node')

/** Written by a node that somebody runs for a group: its address. No other is started in its folder, with other settings. */
const groupFile = (directory: string) => join(directory, 'runs_at')

export const markAsGroups = (directory: string, address: string) => replaceFile(groupFile(directory), address)

const localAddress = (port: number | string) => `http://127.0.0.1:${port}`

/** By what name others know the node in this folder. One for this computer alone has none, and whoever needs it starts it. */
export const groupsAddress = (directory: string) => {
  const address = readFileIfThere(groupFile(directory))
  return address && !isOnThisMachine(address) ? address : undefined
}

/** People sign in to a group's node by its very address, so it stays when whoever starts the node again names none. */
export const usualAddress = (directory: string, port: number) => groupsAddress(directory) ?? localAddress(port)

/**
 * The folder of a node that somebody runs for others. Accounts that began on this computer know its node by a local address and
 * couldn't sign in at another one: where there may be some, the node for others gets a folder beside theirs.
 */
export const groupDirectory = (publicAddress: string) => {
  const usual = nodeDirectory()
  const beside = `${usual}-for-others`
  if (existsSync(beside)) return beside
  const isForOthers = publicAddress !== '' && !isOnThisMachine(publicAddress)
  const isTaken = addressHere(usual) !== undefined && groupsAddress(usual) === undefined
  if (!isForOthers || !isTaken) return usual
  mkdirSync(beside, { mode: 0o700 })
  return beside
}

/** Where the machine's pages find the node, once it has run. Its accounts know the port, so it stays. */
export const addressHere = (directory: string) => {
  const port = readFileIfThere(join(directory, 'port'))
  return port && localAddress(port)
}

const timeoutMs = 15_000
const checkEveryMs = 2_000

/** A full disk may have no room for a log. What the last node said, maybe why it ended, stays beside it. */
const openLog = (path: string) => {
  try {
    if (readFileIfThere(path)) renameSync(path, `${path}.before`)
    return openSync(path, 'w', 0o600)
  } catch {
    return 'ignore'
  }
}

export const nodeLog = (directory: string) => join(directory, 'node.log')

export const findHomeNode = async (program: string) => {
  const directory = nodeDirectory()
  const running = whoServes(directory)
  if (running) return running.address
  const groups = groupsAddress(directory)
  if (groups) {
    console.log(
      `The home node at ${groups} isn't running. Start it again with "npm run node"; or name another folder with VELWYN_NODE_DIR, and Velwyn starts one there for this computer alone.`,
    )
    return groups
  }
  const log = nodeLog(directory)
  const output = openLog(log)
  const started = spawn(process.execPath, [program], { detached: true, stdio: ['ignore', output, output] })
  if (output !== 'ignore') closeSync(output)
  started.unref()
  let failedAt: number | undefined
  started.on('exit', (code) => {
    if (code !== 0) failedAt = Date.now()
  })
  for (const end = Date.now() + timeoutMs; Date.now() < end; await wait(20)) {
    // another host may have started one at the same moment, which then took this one's port: whichever serves is it
    const serving = whoServes(directory)
    if (serving) return serving.address
    if (failedAt !== undefined && Date.now() - failedAt > 1000) break
  }
  throw new StartProblem(`The home node didn't start. ${readFileIfThere(log)?.trim() || `Its log is ${log}.`}`)
}

/** Starts the node again when it has ended while somebody still needs it. */
export const keepHomeNode = (program: string) => {
  let starting = false
  setInterval(async () => {
    if (starting) return
    starting = true
    try {
      const directory = nodeDirectory()
      if (!whoServes(directory) && !groupsAddress(directory)) await findHomeNode(program)
    } catch {
      // the page tells that the connection is lost; the next round tries again
    }
    starting = false
  }, checkEveryMs)
}
