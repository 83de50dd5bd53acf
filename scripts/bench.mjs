/** `npm run bench`: runs every measurement in scripts/bench, or those named, each printing its figures as ratios. */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build, install, root } from './prepare.mjs'

install()
await build()
const folder = join(root, 'scripts/bench')
const wanted = process.argv.slice(2)
for (const file of readdirSync(folder).sort()) {
  if (!file.endsWith('.mjs') || (wanted.length > 0 && !wanted.some((name) => file.startsWith(name)))) continue
  console.log(`\n${file.replace('.mjs', '').replaceAll('_', ' ')}`)
  await import(pathToFileURL(join(folder, file)).href)
}
process.exit(0)
