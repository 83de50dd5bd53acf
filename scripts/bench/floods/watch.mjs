/**
 * Opens a node's web page again and again, in a thread of its own. The longest wait for it is the node's longest pause. Also
 * reads how much memory the node uses.
 */
import { readFileSync } from 'node:fs'
import { get } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { parentPort, workerData } from 'node:worker_threads'

const { address, pid } = workerData
// an address of its own, so that the limits for the flooder's don't hold for it
const from = { agent: false, headers: { 'X-Forwarded-For': '192.0.2.1' } }
const isAnswered = () =>
  new Promise((resolve) => {
    get(`${address}/join`, from, (answer) => answer.resume().on('end', () => resolve(true))).on('error', () =>
      resolve(false),
    )
  })

let highest = { pause: 0, memory: 0 }
let isAsked = false
parentPort.on('message', () => {
  isAsked = true
})

for (;;) {
  const start = performance.now()
  while (!(await isAnswered())) await wait(5)
  const [, pages] = readFileSync(`/proc/${pid}/statm`, 'utf8').split(' ')
  highest = {
    pause: Math.max(highest.pause, performance.now() - start),
    memory: Math.max(highest.memory, Number(pages)),
  }
  // answers only after a finished request, because a pause shows only when it is over
  if (isAsked) {
    parentPort.postMessage(highest)
    highest = { pause: 0, memory: 0 }
    isAsked = false
  }
  await wait(5)
}
