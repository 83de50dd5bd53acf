/**
 * Notices a node's longest pause and its highest use of memory, in a thread of its own: it opens the node's web page again and
 * again, and the longest wait for an answer counts as the pause. Each message to this thread asks for both, since the last one.
 */
import { readFileSync } from 'node:fs'
import { get } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { parentPort, workerData } from 'node:worker_threads'

const { address, pid } = workerData
// the node limits the requests from each address: this isn't that of the flood
const options = { agent: false, headers: { 'X-Forwarded-For': '192.0.2.1' } }
/** Resolves with false if the node didn't answer. */
const openPage = () =>
  new Promise((resolve) => {
    get(`${address}/join`, options, (answer) => answer.resume().on('end', () => resolve(true))).on('error', () =>
      resolve(false),
    )
  })

/** Milliseconds, and pages of memory. */
let highest = { pause: 0, memory: 0 }
let isAsked = false
parentPort.on('message', () => {
  isAsked = true
})

for (;;) {
  const start = performance.now()
  while (!(await openPage())) await wait(5)
  const [, pages] = readFileSync(`/proc/${pid}/statm`, 'utf8').split(' ')
  highest = {
    pause: Math.max(highest.pause, performance.now() - start),
    memory: Math.max(highest.memory, Number(pages)),
  }
  // answers only after a finished request, because only then the length of a pause is known
  if (isAsked) {
    parentPort.postMessage(highest)
    highest = { pause: 0, memory: 0 }
    isAsked = false
  }
  await wait(5)
}
