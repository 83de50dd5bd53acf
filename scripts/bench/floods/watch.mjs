/**
 * Somebody who opens a node's page again and again, in a thread of its own: the longest wait for it is the node's longest
 * pause. Beside that it reads how much memory the node has.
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
  // a pause isn't over before somebody is answered
  if (isAsked) {
    parentPort.postMessage(seen)
    seen = { pause: 0, memory: 0 }
    isAsked = false
  }
  await wait(5)
}
