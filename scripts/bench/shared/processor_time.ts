/** The processor time that a process has used, in milliseconds. Only on Linux. */
import { readdirSync, readFileSync } from 'node:fs'

export const processorTimeOf = (pid: number) => {
  const threads = readdirSync(`/proc/${pid}/task`)
  // the first number in the file is the thread's processor time
  const nanoseconds = threads.map((id) =>
    Number(readFileSync(`/proc/${pid}/task/${id}/schedstat`, 'latin1').split(' ')[0]),
  )
  return nanoseconds.reduce((sum, time) => sum + time, 0) / 1e6
}
