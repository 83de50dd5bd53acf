/**
 * Opens a node's web page again and again, in a thread of its own. The longest wait for it is the node's longest pause. Also
 * reads how much memory the node uses.
 */
import { readFileSync } from 'node:fs'
import { get } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { parentPort, workerData } from 'node:worker_threads'

const { address, pid } = workerData
const from = { agent: false, headers: { 'X-Forwarded-For': '192.0.2.1' } }
const isAnswered = () =>
  new Promise((resolve) => {
    get(`${address}/join`, from, (answer) => answer.resume().on('end', () => resolve(true))).on('error', () =>
      resolve(false),
    )
  })

let seen = { pause: 0, memory: 0 }
let isAsked = false
parentPort.on('message', () => {
  isAsked = true
})

for (;;) {
  const start = performance.now()
  while (!(await isAnswered())) await wait(5)
  const [, pages] = readFileSync(`/proc/${pid}/statm`, 'utf8').split(' ')
  seen = { pause: Math.max(seen.pause, performance.now() - start), memory: Math.max(seen.memory, Number(pages)) }
  // answers only after a finished request: before that a pause may still be going on
  if (isAsked) {
    parentPort.postMessage(seen)
    seen = { pause: 0, memory: 0 }
    isAsked = false
  }
  await wait(5)
}
