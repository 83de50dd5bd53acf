/** Finds this machine's home node, or starts it: every host shares the same one, and it outlives the host that started it. */
import { spawn } from 'node:child_process'
import { openSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { applicationSupport, prepareDirectory, whoServes } from './data_directory'
import { StartProblem } from './start_problem'

export const nodeDirectory = () =>
  prepareDirectory(process.env.VELWYN_NODE_DIR || join(applicationSupport(), 'velwyn-node'))

const patienceMs = 15_000

export const findHomeNode = async (program: string) => {
  const directory = nodeDirectory()
  const running = whoServes(directory)
  if (running) return running.address
  const log = join(directory, 'node.log')
  const output = openSync(log, 'w', 0o600)
  const started = spawn(process.execPath, [program], { detached: true, stdio: ['ignore', output, output] })
  started.unref()
  for (const end = Date.now() + patienceMs; Date.now() < end; await wait(20)) {
    // another host may have started it at the same moment: whichever node serves is the one
    const serving = whoServes(directory)
    if (serving) return serving.address
  }
  throw new StartProblem(`The home node didn't start. What it said is in ${log}.`)
}
