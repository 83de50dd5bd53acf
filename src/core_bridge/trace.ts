/**
 * How to look inside a running program. A fault leaves its operation and its stack; with `VELWYN_LOG=calls` every question
 * is printed with the time and the bytes that it took, and a page has its session in the console, as `velwyn.session`.
 */
import { CoreError } from './native_core'

let shown = false

/** Told once by each program what `VELWYN_LOG` says. */
export const showCalls = (log: string | undefined) => {
  shown = log === 'calls'
}

export const showInConsole = (values: Readonly<Record<string, unknown>>) => {
  if (shown) Object.assign(globalThis, { velwyn: values })
}

const asIs = (reply: Uint8Array) => reply

/** Begins to time a question; its reply goes through the answer. */
export const timed = (name: string, args: Uint8Array) => {
  if (!shown) return asIs
  const start = performance.now()
  return (reply: Uint8Array) => {
    const took = (performance.now() - start).toFixed(1)
    console.log(`${name}: ${took} ms, ${args.length} bytes asked, ${reply.length} answered`)
    return reply
  }
}

/** Faults can be provoked from outside, and a log shall not fill the disk. */
const mostFaultsAMinute = 20
let minute = 0
let printed = 0

/** Prints what broke. A refusal is no fault. */
export const traceFault = (name: string, error: unknown) => {
  if (error instanceof CoreError) return
  const now = Math.floor(Date.now() / 60_000)
  if (now !== minute) printed = 0
  minute = now
  if (++printed <= mostFaultsAMinute) console.error(`${name}:`, error)
}
