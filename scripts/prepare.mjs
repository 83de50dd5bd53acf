/** Prepares a checkout: installs missing packages and builds what has changed. */
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'

/** Not `import.meta.dirname`: a Node.js that is too old lacks it, and has to get as far as `checkRequirements`. */
export const root = fileURLToPath(new URL('..', import.meta.url))

const modifiedAt = (path) => (existsSync(path) ? statSync(path).mtimeMs : 0)

/** When a file, or the newest one in a folder, was changed. The build itself writes the folders called `gen`, so they don't count. */
const newestIn = (path) => {
  if (!existsSync(path)) return 0
  if (!statSync(path).isDirectory()) return modifiedAt(path)
  return Math.max(
    modifiedAt(path),
    ...readdirSync(path).map((name) => (name === 'gen' ? 0 : newestIn(join(path, name)))),
  )
}

const endWith = (problem) => {
  console.error(problem)
  process.exit(1)
}

const run = (program, args, { advice = '', ...options } = {}) => {
  const { status } = spawnSync(program, args, { cwd: root, stdio: ['ignore', 'ignore', 'inherit'], ...options })
  if (status !== 0) endWith(`This went wrong; the lines above say why. ${advice}`)
}

const checkRequirements = () => {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  const isOld = major < 20 || (major === 20 && minor < 19)
  if (isOld) endWith(`Velwyn needs Node.js 20.19 or newer (https://nodejs.org); this is ${process.versions.node}.`)
  // Vite ignores the rest of a path after these characters
  if (/[#?]/.test(root))
    endWith(`Velwyn can't be built in ${root}: move it to a folder without "#" or "?" in its name.`)
}

/**
 * Describes the packages that are needed here. It names the system and the version of Node.js too, since some libraries are
 * built for one of them only.
 */
const neededPackages = () => {
  const { platform, arch, versions } = process
  return `${platform} ${arch} ${versions.modules}\n${readFileSync(join(root, 'package-lock.json'), 'utf8')}`
}
/** Describes in the same way what `node_modules` contains. */
const installedFile = join(root, 'node_modules/.installed-lock')
const isInstalled = () => existsSync(installedFile) && readFileSync(installedFile, 'utf8') === neededPackages()

/**
 * On Windows, libraries can't be replaced while a program uses them. This changes the date of the home node's program: a node
 * that the application has started ends when it notices that.
 */
const endHomeNode = async () => {
  const program = join(root, 'dist/node/main.js')
  if (process.platform !== 'win32' || !existsSync(program)) return
  utimesSync(program, new Date(), new Date())
  await wait(2000)
}

const install = async () => {
  if (isInstalled()) return
  await endHomeNode()
  console.log('Installing what Velwyn needs. This takes a minute and is done once…')
  const { execPath, env } = process
  // On Windows npm is a script, which needs a shell. The path makes sure that npm also uses this Node.js.
  run('npm ci --no-audit --no-fund', [], {
    shell: true,
    env: { ...env, PATH: `${dirname(execPath)}${delimiter}${env.PATH}` },
    advice:
      "If github.com can't be reached, or has no SQLite for this system, it is compiled here. That needs Python and a C++ compiler; on Debian and Ubuntu: apt install python3 build-essential",
  })
  writeFileSync(installedFile, neededPackages())
}

const sources = [
  'src',
  'core',
  'host',
  'bot_library',
  'index.html',
  'package.json',
  'vite.config.ts',
  'scripts/generate_messages.mjs',
]

/** An empty file. Its date is that of the last complete build. */
const stamp = join(root, 'dist/built')
const isBuilt = () => Math.max(...sources.map((name) => newestIn(join(root, name)))) <= modifiedAt(stamp)

const build = async () => {
  if (isBuilt()) return
  console.log('Building Velwyn…')
  rmSync(stamp, { force: true })
  await import('./generate_messages.mjs')
  const vite = join(root, 'node_modules/vite/bin/vite.js')
  run(process.execPath, [vite, 'build', '--logLevel', 'error'])
  run(process.execPath, [vite, 'build', '--mode', 'programs', '--logLevel', 'error'])
  writeFileSync(stamp, '')
}

const isRunning = (pid) => {
  try {
    return pid > 0 && process.kill(pid, 0)
  } catch (error) {
    return error.code === 'EPERM' // it runs, but belongs to another user
  }
}

/**
 * Whether the start that made the lock has ended without removing it. A start writes its process id a moment after it has made
 * the lock, so an empty one counts as stale only after some tries.
 */
const isStale = (lock, tries) => {
  try {
    const pid = readFileSync(lock, 'utf8')
    return pid === '' ? tries > 10 : !isRunning(Number(pid))
  } catch {
    return false // race: the other start has just removed it
  }
}

/**
 * Installs and builds, if that is needed. If Velwyn is started twice from a fresh checkout, the second start waits for the
 * first.
 */
export const prepare = async () => {
  checkRequirements()
  // first, because users who can't write here can still start what others have prepared
  if (isInstalled() && isBuilt()) return
  const lock = join(root, '.preparing')
  for (let tries = 1; ; tries++) {
    try {
      writeFileSync(lock, String(process.pid), { flag: 'wx' })
      break
    } catch (error) {
      if (['EACCES', 'EPERM', 'EROFS'].includes(error.code)) {
        endWith(`Velwyn isn't ready yet. Somebody who may write to ${root} has to start it first.`)
      }
      if (error.code !== 'EEXIST') throw error
      if (isStale(lock, tries)) rmSync(lock, { force: true })
      else if (tries === 10) {
        console.log(
          `Another start is installing or building Velwyn; this one waits for it. If there is none, delete ${lock}`,
        )
      }
      await wait(100)
    }
  }
  try {
    await install()
    await build()
  } finally {
    rmSync(lock, { force: true })
  }
}
