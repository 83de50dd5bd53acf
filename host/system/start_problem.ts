/** How each of Velwyn's programs runs: never standing still, and with a clear sentence where it can't start. */
import { isDiskFull } from './reserve'
import './wake_threads.mjs'

/** A start that can't go on, told in a sentence for the person who started it. */
export class StartProblem extends Error {}

const told = (error: unknown) => {
  if (error instanceof StartProblem) return error.message
  return isDiskFull(error) ? "The disk is full, so Velwyn can't start. Make some room on it, and try again." : error
}

/** Runs a program: a problem that was foreseen is one clear sentence, any other keeps its trace. Both end with 1. */
export const runProgram = async (program: () => Promise<void>) => {
  try {
    await program()
  } catch (error) {
    console.error(told(error))
    process.exit(1)
  }
}
