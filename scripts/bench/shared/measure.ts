/** Shared by all measurements: prints each figure on a line of its own, beside its goal. */
import { messageOf } from '../../../src/core_bridge/native_core'

export const median = (times: readonly number[]) => [...times].sort((a, b) => a - b)[times.length >> 1] ?? 0

export const timed = async (work: () => Promise<unknown>) => {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Tells `bench.mjs` what the measurement does next. It shows this only if the step takes long or fails. */
export const printStep = (step: string) => console.log(`… ${step}`)

interface Goal {
  readonly text: string
  readonly unit: string
  isMet(figure: number): boolean
}

export const atMost = (most: number, unit = '×'): Goal => ({
  text: `at most ${most}`,
  unit,
  isMet: (figure) => figure <= most,
})

export const atLeast = (least: number, unit = '×'): Goal => ({
  text: `at least ${least}`,
  unit,
  isMet: (figure) => figure >= least,
})

/** `note` is printed behind the figure, such as the time in milliseconds from which it was computed. */
type Figure = number | readonly [figure: number, note: string]

const width = 88

/** Measures and prints a figure. If that fails, its line shows the error, and the measurements after it still run. */
export const measure = async (what: string, goal: Goal, work: () => Figure | Promise<Figure>) => {
  printStep(what)
  const start = `  ${what} `.padEnd(width, '·')
  try {
    const measured = await work()
    const [figure, note] = typeof measured === 'number' ? [measured, ''] : measured
    const shown = `${figure.toFixed(figure < 1 ? 2 : figure < 10 ? 1 : 0)} ${goal.unit}`.padStart(9)
    const isMet = goal.isMet(Number(figure.toFixed(2)))
    console.log(`${start} ${shown} ${isMet ? ' ' : '✗'} ${goal.text.padEnd(13)} ${note}`.trimEnd())
  } catch (error) {
    console.log(`${start}         ✗ ${messageOf(error)}`)
  }
}
