/** The program that a person starts: it serves the application to this machine and opens its window. */
import { join } from 'node:path'
import { messageOf } from '../src/core_bridge/native_core'
import { showCalls } from '../src/core_bridge/trace'
import type { StartData } from '../src/platform/start_data'
import { showWindow, type WindowEnd } from './browser'
import { DeviceStore } from './device_store'
import { systemKeychain } from './keychain'
import { handOverLink, isLink, linkMailbox } from './opened_links'
import { hostOperations } from './operations'
import { PageServer } from './page_server'
import { announceServing, dataDirectory, lockDirectory, servingProcess } from './system/data_directory'
import { readFileIfThere } from './system/files'
import { findHomeNode, keepHomeNode, localNodeAddress, nodeDirectory, nodeLog } from './system/node_process'
import { Reserve } from './system/reserve'
import { runProgram, StartProblem } from './system/start_problem'

const programFolder = import.meta.dirname
const buildFolder = join(programFolder, '..')

const whyNoWindow: Readonly<Partial<Record<WindowEnd, string>>> = {
  'no display': 'There is no display here, so no window opens.',
  'no browser': 'Found no Chromium, Chrome or Edge on this machine. Install one, or name it with CHROME_PATH.',
  failed: "The browser didn't start.",
}

/** The link that the person opened with Velwyn, if any. */
const link = process.argv.slice(2).find(isLink)

const portFromEnvironment = () => {
  const value = process.env.VELWYN_PORT
  const port = Number(value || 0)
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new StartProblem(`VELWYN_PORT=${value}: not a port`)
  return port
}

/** If Velwyn is already running with this data, has it show the link, or opens another window of it. */
const showRunning = async (directory: string) => {
  const running = servingProcess(directory)
  if (!running) return false
  if (link && (await handOverLink(running.address, link))) return true
  console.log(`Velwyn is already running with this data folder: ${running.address}`)
  await showWindow(running.address, directory)
  return true
}

await runProgram(async () => {
  showCalls(process.env.VELWYN_LOG)
  const directory = dataDirectory()
  const diskReserve = new Reserve(directory)
  if (await showRunning(directory)) return
  // race: another start has just locked the folder. This one waits until the other serves its page, or has failed.
  while (!diskReserve.runAlsoWhenFull(() => lockDirectory(directory))) {
    if (await showRunning(directory)) return
  }

  const nodeProgram = join(buildFolder, 'node/main.js')
  const nodeFolder = nodeDirectory()
  let homeNodeLog: string | undefined
  const homeNode = await findHomeNode(nodeProgram).catch((problem: StartProblem) => {
    const address = localNodeAddress(nodeFolder)
    if (!address) throw problem
    // go on without the node: accounts with another home node don't need it, and `keepHomeNode` tries again
    console.log(problem.message)
    homeNodeLog = nodeLog(nodeFolder)
    return address
  })
  let store: DeviceStore
  try {
    store = new DeviceStore(directory, systemKeychain(join(programFolder, 'keychain.js')))
  } catch (error) {
    throw new StartProblem(`The data in ${directory} can't be opened: ${messageOf(error)}`)
  }
  // reads the key while the window opens, since both take a while. If this fails, the page gets the error later.
  store.key.get().catch(() => {})
  const links = linkMailbox()
  if (link) links.put(link)
  const server = new PageServer({
    pages: join(buildFolder, 'page'),
    port: portFromEnvironment(),
    operations: hostOperations({ dataDirectory: directory, store, nodeDirectory: nodeFolder, links, programFolder }),
    openLink: (opened) => links.put(opened),
    startData: (styleNonce): StartData => ({
      // keys of web services stay out of the page
      environment: Object.fromEntries(
        Object.entries(process.env).flatMap(([name, value]) =>
          name.startsWith('VELWYN_') && !name.endsWith('_KEY') && value !== undefined ? [[name, value]] : [],
        ),
      ),
      dataDirectory: directory,
      accountStored: store.hasAccount,
      setAsideIn: store.setAsideIn,
      builtInHomeServer: homeNode,
      homeNodeLog,
      version: VERSION,
      files: {
        language: readFileIfThere(join(directory, 'language')),
        'appearance.json': readFileIfThere(join(directory, 'appearance.json')),
      },
      styleNonce,
    }),
  })
  await server.start()
  diskReserve.runAlsoWhenFull(() => announceServing(directory, server.address, server.port))
  diskReserve.watch()
  keepHomeNode(nodeProgram)

  const stop = () => {
    server.close()
    store.close()
    process.exit(0)
  }
  // SIGHUP comes when the terminal is closed
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, stop)

  console.log(`Velwyn is at ${server.address}`)
  const untilPageIsGone = () => server.untilPageIsGone()
  const end = await showWindow(server.address, directory, untilPageIsGone)
  // a browser that was already running shows the window, so only the page tells when it is closed
  if (end === 'taken over') await untilPageIsGone()
  if (end === 'taken over' || end === 'closed') stop()
  console.log(`${whyNoWindow[end]} Open the address above in a browser on this machine. Ctrl+C ends Velwyn.`)
})
