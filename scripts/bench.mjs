/**
 * `npm run bench`: runs every measurement in scripts/bench, or those named, each printing its figures as ratios. Each has a
 * process of its own: what breaks or hangs there costs nothing but its own lines.
 */
import { spawn } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { prepare, root } from './prepare.mjs'

/** Nothing takes longer than that on a machine that has other work too. */
const patienceMs = 5 * 60_000

const folder = join(root, 'scripts/bench')

const run = (file) =>
  new Promise((ended) => {
    const measuring = spawn(process.execPath, [import.meta.filename, '--only', file], {
      stdio: ['ignore', 'pipe', 'inherit'],
      // with whatever it starts it has a group, by which all can be ended
      detached: true,
    })
    const end = () => {
      try {
        process.kill(-measuring.pid, 'SIGKILL')
      } catch {
        // nothing is left of it
      }
    }
    const giveUp = () => {
      console.log(`nothing more came for ${patienceMs / 60_000} minutes: left out`)
      end()
    }
    let patience = setTimeout(giveUp, patienceMs)
    measuring.stdout.on('data', (said) => {
      process.stdout.write(said)
      clearTimeout(patience)
      patience = setTimeout(giveUp, patienceMs)
    })
    process.on('exit', end)
    measuring.on('exit', (code) => {
      clearTimeout(patience)
      process.off('exit', end)
      end()
      if (code) console.log(`  ended with ${code}`)
      ended()
    })
  })

if (process.argv[2] === '--only') {
  const { runnerImport } = await import('vite')
  await runnerImport(join(folder, process.argv[3]), { configFile: false, logLevel: 'error' })
  process.exit(0)
}

for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit(1))
await prepare()
const wanted = process.argv.slice(2)
for (const file of readdirSync(folder).sort()) {
  if (!/\.(ts|mjs)$/.test(file) || (wanted.length > 0 && !wanted.some((name) => file.startsWith(name)))) continue
  console.log(`\n${file.replace(/\.\w+$/, '').replaceAll('_', ' ')}`)
  await run(file)
}
