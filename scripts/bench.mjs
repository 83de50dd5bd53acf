/** `npm run bench`: runs every measurement in scripts/bench, or those named, each printing its figures as ratios. */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { prepare, root } from './prepare.mjs'

await prepare()
const { runnerImport } = await import('vite')
const folder = join(root, 'scripts/bench')
const wanted = process.argv.slice(2)
for (const file of readdirSync(folder).sort()) {
  if (!/\.(ts|mjs)$/.test(file) || (wanted.length > 0 && !wanted.some((name) => file.startsWith(name)))) continue
  console.log(`\n${file.replace(/\.\w+$/, '').replaceAll('_', ' ')}`)
  await runnerImport(join(folder, file), { configFile: false, logLevel: 'error' })
}
process.exit(0)
