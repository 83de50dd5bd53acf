import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/** How much memory this process needs: for messages, files and the like, and for all other values. */
export const heldBytes = () => {
  setFlagsFromString('--expose-gc')
  // the first time only finds the memory of buffers that aren't needed any more
  for (let i = 0; i < 2; i++) runInNewContext('gc')()
  const { arrayBuffers, heapUsed } = process.memoryUsage()
  return arrayBuffers + heapUsed
}
