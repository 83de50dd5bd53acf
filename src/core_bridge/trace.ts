/**
 * Log output for finding faults. Unexpected errors are always printed, with the operation and the stack. `VELWYN_LOG=calls`
 * also prints every call with its duration and size, and makes a page's session available in its console as `velwyn.session`.
 */
import { CoreError } from './native_core'

let printsCalls = false

/** Each program calls this once at its start, with the value of `VELWYN_LOG`. */
export const showCalls = (log: string | undefined) => {
  printsCalls = log === 'calls'
}

export const showInConsole = (values: Readonly<Record<string, unknown>>) => {
  if (printsCalls) Object.assign(globalThis, { velwyn: values })
}

const unchanged = (reply: Uint8Array) => reply

/** Starts to time a call. The returned function prints the line for it, and returns the reply unchanged. */
export const timed = (name: string, args: Uint8Array) => {
  if (!printsCalls) return unchanged
  const start = performance.now()
  return (reply: Uint8Array) => {
    const took = (performance.now() - start).toFixed(1)
    console.log(`${name}: ${took} ms, ${args.length} bytes asked, ${reply.length} answered`)
    return reply
  }
}

/** Requests from outside can cause errors: without a limit they could fill the disk with log lines. */
const mostFaultsAMinute = 20
let minute = 0
let printed = 0

/** Prints an unexpected error. A `CoreError` is an ordinary refusal, and isn't printed. */
export const traceFault = (name: string, error: unknown) => {
  if (error instanceof CoreError) return
  const now = Math.floor(Date.now() / 60_000)
  if (now !== minute) printed = 0
  minute = now
  if (++printed <= mostFaultsAMinute) console.error(`${name}:`, error)
}
