/** How long a process has worked, in milliseconds, on systems that tell it. */
import { readdirSync, readFileSync } from 'node:fs'

export const processorTimeOf = (pid: number) => {
  const threads = readdirSync(`/proc/${pid}/task`)
  const nanoseconds = threads.map((id) =>
    Number(readFileSync(`/proc/${pid}/task/${id}/schedstat`, 'latin1').split(' ')[0]),
  )
  return nanoseconds.reduce((sum, one) => sum + one, 0) / 1e6
}
