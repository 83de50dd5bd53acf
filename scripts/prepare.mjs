/** Gets a fresh checkout ready: installs what is missing and builds what changed, saying so. */
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export const root = join(import.meta.dirname, '..')

const modified = (path) => (existsSync(path) ? statSync(path).mtimeMs : 0)

const newest = (path) => {
  if (!existsSync(path)) return 0
  if (!statSync(path).isDirectory()) return modified(path)
  return Math.max(modified(path), ...readdirSync(path).map((name) => (name === 'gen' ? 0 : newest(join(path, name)))))
}

const run = (program, args) => {
  const { status } = spawnSync(program, args, { cwd: root, stdio: ['ignore', 'ignore', 'inherit'] })
  if (status === 0) return
  console.error('This went wrong; the lines above say why.')
  process.exit(1)
}

/** What `npm` calls itself for child processes is a script for this same Node.js. */
const npm = (args) =>
  process.env.npm_execpath?.endsWith('.js')
    ? run(process.execPath, [process.env.npm_execpath, ...args])
    : run(process.platform === 'win32' ? 'npm.cmd' : 'npm', args)

const install = () => {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`Velwyn needs Node.js 20.19 or newer; this is ${process.versions.node}.`)
    process.exit(1)
  }
  const wanted = readFileSync(join(root, 'package-lock.json'), 'utf8')
  const installed = join(root, 'node_modules/.installed-lock')
  if (existsSync(installed) && readFileSync(installed, 'utf8') === wanted) return
  console.log('Installing what Velwyn needs. This takes a minute and is done once…')
  npm(['ci', '--no-audit', '--no-fund'])
  writeFileSync(installed, wanted)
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

const build = async () => {
  const stamp = join(root, 'dist/built')
  const changed = Math.max(...sources.map((name) => newest(join(root, name))))
  if (changed <= modified(stamp)) return
  console.log('Building Velwyn…')
  rmSync(stamp, { force: true })
  await import('./generate_messages.mjs')
  const vite = join(root, 'node_modules/vite/bin/vite.js')
  run(process.execPath, [vite, 'build', '--logLevel', 'error'])
  run(process.execPath, [vite, 'build', '--mode', 'programs', '--logLevel', 'error'])
  writeFileSync(stamp, '')
}

const runs = (pid) => {
  try {
    return pid > 0 && process.kill(pid, 0)
  } catch {
    return false
  }
}

/** Two people may start from one fresh checkout at the same moment: the second waits for the first. */
export const prepare = async () => {
  const lock = join(root, '.preparing')
  for (let tries = 1; ; tries++) {
    try {
      writeFileSync(lock, String(process.pid), { flag: 'wx' })
      break
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
      if (!runs(Number(readFileSync(lock, 'utf8')))) rmSync(lock, { force: true })
      else if (tries === 10) console.log('Another start is installing or building Velwyn; this one waits for it…')
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
  }
  try {
    install()
    await build()
  } finally {
    rmSync(lock, { force: true })
  }
}
