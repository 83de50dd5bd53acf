/** Finds this machine's home node, or starts it: every host shares the same one, and it outlives the host that started it. */
import { spawn } from 'node:child_process'
import { closeSync, existsSync, mkdirSync, openSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isOnThisMachine } from '../../src/platform/this_machine'
import { prepareDirectory, servingProcess } from './data_directory'
import { readFileIfThere, replaceFile } from './files'
import { StartProblem } from './start_problem'

export const nodeDirectory = () => prepareDirectory('VELWYN_NODE_DIR', 'velwyn-node')

/**
 * The file in which a node that is run for a group notes its address. Hosts then start no node in its folder, since that one
 * would have other settings.
 */
const groupAddressFile = (directory: string) => join(directory, 'runs_at')

export const noteGroupAddress = (directory: string, address: string) =>
  replaceFile(groupAddressFile(directory), address)

const localAddress = (port: number | string) => `http://127.0.0.1:${port}`

/** The public address of the node in this folder. A node for this computer alone has none, and every host may start it. */
export const groupAddress = (directory: string) => {
  const address = readFileIfThere(groupAddressFile(directory))
  return address && !isOnThisMachine(address) ? address : undefined
}

/**
 * The address of a node that is started without one. A group's node keeps its former one, because its accounts sign in by it.
 */
export const defaultAddress = (directory: string, port: number) => groupAddress(directory) ?? localAddress(port)

/**
 * The folder of the node that `npm run node` starts or commands. A group's node gets a second folder if the usual one may have
 * accounts that were created on this computer: they know their node by its local address, and couldn't sign in at a public one.
 */
export const groupDirectory = (publicAddress: string) => {
  const usual = nodeDirectory()
  const second = `${usual}-for-others`
  if (existsSync(second)) return second
  const isForGroup = publicAddress !== '' && !isOnThisMachine(publicAddress)
  const hasLocalNode = localNodeAddress(usual) !== undefined && groupAddress(usual) === undefined
  if (!isForGroup || !hasLocalNode) return usual
  mkdirSync(second, { mode: 0o700 })
  return second
}

/** The local address of the node in this folder; undefined if it has never run. Its port never changes. */
export const localNodeAddress = (directory: string) => {
  const port = readFileIfThere(join(directory, 'port'))
  return port && localAddress(port)
}

const startTimeoutMs = 15_000
const checkEveryMs = 2_000

/**
 * Opens the log for a new node, without one if the disk is full. The last node's log is renamed, since it may say why that node
 * ended.
 */
const openLog = (path: string) => {
  try {
    if (readFileIfThere(path)) renameSync(path, `${path}.before`)
    return openSync(path, 'w', 0o600)
  } catch {
    return 'ignore'
  }
}

export const nodeLog = (directory: string) => join(directory, 'node.log')

/** Resolves with the address of this machine's home node, which is started if it isn't running. */
export const findHomeNode = async (program: string) => {
  const directory = nodeDirectory()
  const running = servingProcess(directory)
  if (running) return running.address
  const publicAddress = groupAddress(directory)
  if (publicAddress) {
    console.log(
      `The home node at ${publicAddress} isn't running. Start it again with "npm run node"; or name another folder with VELWYN_NODE_DIR, and Velwyn starts one there for this computer alone.`,
    )
    return publicAddress
  }
  const log = nodeLog(directory)
  const output = openLog(log)
  const node = spawn(process.execPath, [program], { detached: true, stdio: ['ignore', output, output] })
  if (output !== 'ignore') closeSync(output)
  node.unref()
  let failedAt: number | undefined
  node.on('exit', (code) => {
    if (code !== 0) failedAt = Date.now()
  })
  for (const end = Date.now() + startTimeoutMs; Date.now() < end; await wait(20)) {
    // race: another host may have started a node at the same moment, so that this one had to end
    const serving = servingProcess(directory)
    if (serving) return serving.address
    // the other host's node may need another second to start
    if (failedAt !== undefined && Date.now() - failedAt > 1000) break
  }
  throw new StartProblem(`The home node didn't start. ${readFileIfThere(log)?.trim() || `Its log is ${log}.`}`)
}

/** Starts the home node again whenever it has ended, for as long as this host runs. */
export const keepHomeNode = (program: string) => {
  let starting = false
  setInterval(async () => {
    if (starting) return
    starting = true
    try {
      const directory = nodeDirectory()
      if (!servingProcess(directory) && !groupAddress(directory)) await findHomeNode(program)
    } catch {
      // the next round tries again; until then the page shows that the connection is lost
    }
    starting = false
  }, checkEveryMs)
}
