/** How long a process has worked, in milliseconds, on systems that tell it. */
import { readFileSync } from 'node:fs'

const ticksASecond = 100

export const processorTimeOf = (pid: number) => {
  const stat = readFileSync(`/proc/${pid}/stat`, 'latin1')
  const [user = 0, system = 0] = stat.slice(stat.lastIndexOf(')')).split(' ').slice(12, 14).map(Number)
  return ((user + system) * 1000) / ticksASecond
}
