/**
 * Voice on a bad connection: the share of packets that come too late, with the node's UDP port for voice and with the WebSocket
 * alone.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { atMost, measure } from './shared/measure'

const talk = JSON.stringify(join(import.meta.dirname, 'bad_line/talk.ts'))
const program = `import('vite').then(({ runnerImport }) => runnerImport(${talk}, { configFile: false, logLevel: 'error' }))`

const delayMs = 80
const unlimited = 0

/** Returns how many percent of the packets came too late. */
const lateOn = (line: { readonly lossPercent: number; readonly kbitASecond: number }) => {
  // in a network namespace of its own, where an ordinary user may create network devices
  const { status, stdout } = spawnSync('unshare', ['-rn', process.execPath, '-e', program], {
    encoding: 'utf8',
    env: { ...process.env, BAD_LINE: `${delayMs} ${line.lossPercent} ${line.kbitASecond}` },
  })
  if (status !== 0) throw new Error('this needs Linux with unshare, ip, python3 and TUN devices')
  // the last line: the node prints the address of its port first
  const [withPort, withSocketAlone] = JSON.parse(stdout.trim().split('\n').at(-1) ?? '') as [number, number]
  return [withPort * 100, `${(withSocketAlone * 100).toFixed(1)} % with the WebSocket alone`] as const
}

await measure('packets of speech that come too late at 3 % loss', atMost(5, '%'), () =>
  lateOn({ lossPercent: 3, kbitASecond: unlimited }),
)
await measure('the same at 130 kbit/s', atMost(10, '%'), () => lateOn({ lossPercent: 0, kbitASecond: 130 }))
