/** Parts of a desktop that tests start themselves. Tests are skipped if this machine lacks the programs for them. */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

export const canRun = (...programs: readonly string[]) => {
  try {
    execFileSync('which', programs, { stdio: 'ignore' })
    return true
  } catch {
    return false
  }
}

/** Starts a virtual display. */
export const openDisplay = async () => {
  const server = spawn('Xvfb', ['-displayfd', '3'], { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] })
  // prints the display's number as soon as it is ready
  const [number] = await once(server.stdio[3] as NodeJS.ReadableStream, 'data')
  return { display: `:${String(number).trim()}`, close: () => server.kill() }
}

/** Starts a sound system without loudspeakers. Programs use it if they are started with the returned environment. */
export const openSoundSystem = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-sound-'))
  const environment = { HOME: folder, XDG_RUNTIME_DIR: folder, PULSE_SERVER: `unix:${folder}/socket` }
  const modules = ['module-null-sink', `module-native-protocol-unix socket=${folder}/socket auth-anonymous=1`]
  const options = ['-n', '--exit-idle-time=-1', ...modules.map((module) => `--load=${module}`)]
  const server = spawn('pulseaudio', options, { env: { ...process.env, ...environment }, stdio: 'ignore' })
  const isReady = () => {
    try {
      execFileSync('pactl', ['info'], { env: { ...process.env, ...environment }, stdio: 'ignore' })
      return true
    } catch {
      return false
    }
  }
  while (!isReady() && server.exitCode === null) await wait(50)
  const close = async () => {
    server.kill()
    await once(server, 'exit')
    rmSync(folder, { recursive: true, force: true })
  }
  return { environment, close }
}

/** Mounts a small disk that a test can fill. Returns undefined without root rights. */
export const openDisk = (megabytes: number) => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-disk-'))
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${megabytes}m`, 'tmpfs', folder], { stdio: 'ignore' })
  } catch {
    rmdirSync(folder)
    return undefined
  }
  /** Writes ever smaller files, until there isn't even room for 4 KB. */
  const fill = () => {
    for (let size = 1024 ** 2, i = 0; size >= 4096; i++) {
      try {
        writeFileSync(join(folder, `filler${i}`), Buffer.alloc(size))
      } catch {
        size /= 2
      }
    }
  }
  const close = () => {
    execFileSync('umount', ['-l', folder])
    rmdirSync(folder)
  }
  return { folder, fill, close }
}
