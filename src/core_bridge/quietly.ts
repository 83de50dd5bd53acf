/**
 * Asks the core for something that nobody waits for. When that fails there is no answer and nobody is told: the application
 * does without, or asks again before long.
 */
export const quietly = <T>(asked: Promise<T>): Promise<T | undefined> => asked.catch(() => undefined)
