/**
 * `npm start` starts the application. `npm run node` starts a home node that keeps running; with more words it sends a command
 * to the running one.
 */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { prepare, root } from './prepare.mjs'

await prepare()
const isNode = process.argv[2] === 'node'
// without "--stay", a node ends after its last page has disconnected
if (isNode && process.argv.length === 3) process.argv.push('--stay')
await import(pathToFileURL(join(root, isNode ? 'dist/node/main.js' : 'dist/host/main.js')).href)
