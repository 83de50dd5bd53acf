/** A start that can't go on, told in a sentence for the person who started it. */
export class StartProblem extends Error {}

/** Runs a program: a problem that was foreseen is one clear sentence, any other keeps its trace. Both end with 1. */
export const runProgram = async (program: () => Promise<void>) => {
  try {
    await program()
  } catch (error) {
    console.error(error instanceof StartProblem ? error.message : error)
    process.exit(1)
  }
}
