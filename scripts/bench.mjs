/**
 * `npm run bench`: runs all measurements in scripts/bench, or those that are named, and prints each figure beside its goal.
 * Each measurement is a process of its own, so that one that fails or hangs doesn't stop the others.
 */
import { spawn } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { prepare, root } from './prepare.mjs'

/** If a measurement prints nothing for `noteAfterMs`, a note says what it is doing. After `timeoutMs` it is ended. */
const noteAfterMs = 30_000
const timeoutMs = 4 * 60_000

const folder = join(root, 'scripts/bench')

const titleOf = (file) => file.replace(/\.\w+$/, '').replaceAll('_', ' ')

const run = (file) =>
  new Promise((resolve) => {
    const measurement = spawn(process.execPath, [import.meta.filename, '--only', file], {
      stdio: ['ignore', 'pipe', 'inherit'],
      // gives the measurement and its child processes a process group of their own, so that `end` reaches all of them
      detached: true,
    })
    const end = () => {
      try {
        process.kill(-measurement.pid, 'SIGKILL')
      } catch {
        // all its processes have ended already
      }
    }
    /** Lines of figures that missed their goals, and of measurements that failed. */
    const missed = []
    const show = (line) => {
      console.log(line)
      if (line.includes('✗')) missed.push(`${titleOf(file)}: ${line.trim()}`)
    }
    /** What the measurement is doing, as `printStep` printed it. */
    let step = 'starting'
    let timers = []
    const restartTimers = () => {
      timers.forEach(clearTimeout)
      const printNote = () => console.log(`  … ${step}`)
      const giveUp = () => {
        show(`  ✗ ended, since nothing came for ${timeoutMs / 60_000} minutes: ${step}`)
        end()
      }
      timers = [setTimeout(printNote, noteAfterMs), setTimeout(giveUp, timeoutMs)]
    }
    restartTimers()
    createInterface(measurement.stdout).on('line', (line) => {
      if (line.startsWith('… ')) step = line.slice(2)
      else show(line)
      restartTimers()
    })
    process.on('exit', end)
    measurement.on('exit', (code) => {
      timers.forEach(clearTimeout)
      process.off('exit', end)
      end()
      if (code) show(`  ✗ failed: ${step}`)
      resolve(missed)
    })
  })

// this is the process of a single measurement, which `run` has started
if (process.argv[2] === '--only') {
  const { runnerImport } = await import('vite')
  await runnerImport(join(folder, process.argv[3]), { configFile: false, logLevel: 'error' })
  process.exit(0)
}

for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit(1))
await prepare()
const wanted = process.argv.slice(2)
const missed = []
const startedAt = Date.now()
for (const file of readdirSync(folder).sort()) {
  if (!/\.(ts|mjs)$/.test(file) || (wanted.length > 0 && !wanted.some((name) => file.startsWith(name)))) continue
  console.log(`\n${titleOf(file)}`)
  missed.push(...(await run(file)))
}
console.log(`\nAfter ${Math.round((Date.now() - startedAt) / 60_000)} minutes, ${missed.length} beyond their goals:`)
// without the dots and spaces that align the figures above
for (const line of missed) console.log(`  ${line.replace(/ ·+/, ':').replace(/ {2,}/g, ' ')}`)
