/** Parts of a desktop that tests bring along: tests of what this machine can't run are left out. */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'

export const canRun = (...programs: readonly string[]) => {
  try {
    execFileSync('which', programs, { stdio: 'ignore' })
    return true
  } catch {
    return false
  }
}

/** A screen that nobody sees. */
export const openDisplay = async () => {
  const server = spawn('Xvfb', ['-displayfd', '3'], { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] })
  const [number] = await once(server.stdio[3] as NodeJS.ReadableStream, 'data')
  return { display: `:${String(number).trim()}`, close: () => server.kill() }
}
