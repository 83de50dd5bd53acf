/** Runs each of Velwyn's programs, and prints a clear sentence if it can't start. */
import { isDiskFull } from './reserve'
import './wake_threads.mjs' // without this, programs could wait for ever on some Linux systems

/** An error that prevents the start. Its message is written for the person who started the program. */
export class StartProblem extends Error {}

const printed = (error: unknown) => {
  if (error instanceof StartProblem) return error.message
  return isDiskFull(error) ? "The disk is full, so Velwyn can't start. Make some room on it, and try again." : error
}

/**
 * Runs a program. A `StartProblem` and a full disk are printed as one sentence, other errors with their stack. All of them end
 * the process with exit code 1.
 */
export const runProgram = async (program: () => Promise<void>) => {
  try {
    await program()
  } catch (error) {
    console.error(printed(error))
    process.exit(1)
  }
}
