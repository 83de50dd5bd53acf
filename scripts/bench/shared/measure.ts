/** What all measurements need. */
import { messageOf } from '../../../src/core_bridge/native_core'

export const median = (times: readonly number[]) => [...times].sort((a, b) => a - b)[times.length >> 1] ?? 0

export const timed = async (work: () => Promise<unknown>) => {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Prints what is measured before it is: whoever waits sees for what. What fails costs no other line. */
export const measure = async (what: string, work: () => Promise<number | string>) => {
  process.stdout.write(`  ${what}: `)
  try {
    const figure = await work()
    console.log(typeof figure === 'number' ? figure.toFixed(figure < 10 ? 1 : 0) : figure)
  } catch (error) {
    console.log(`failed (${messageOf(error)})`)
  }
}
