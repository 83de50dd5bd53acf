/** Voice on a bad line: how much comes too late where the node has a port for it, against the WebSocket alone. */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'

const talk = JSON.stringify(join(import.meta.dirname, 'bad_line/talk.ts'))
const run = `import('vite').then(({ runnerImport }) => runnerImport(${talk}, { configFile: false, logLevel: 'error' }))`

const measure = (name: string, line: { readonly lossPercent: number; readonly kbitASecond: number }) => {
  // in a network of its own, where lines can be made
  const { status, stdout } = spawnSync('unshare', ['-rn', process.execPath, '-e', run], {
    encoding: 'utf8',
    env: { ...process.env, BAD_LINE: `80 ${line.lossPercent} ${line.kbitASecond}` },
  })
  if (status !== 0) return console.log('  not measured: this needs Linux with unshare, ip, python3 and TUN devices')
  const [byPort, bySocket] = JSON.parse(stdout) as [number, number]
  const percent = (share: number) => `${(share * 100).toFixed(1)} %`
  console.log(`  packets late ${name}: ${percent(byPort)}, by the WebSocket alone ${percent(bySocket)}`)
}

measure('at 3 % loss', { lossPercent: 3, kbitASecond: 0 })
measure('at 130 kbit/s', { lossPercent: 0, kbitASecond: 130 })
