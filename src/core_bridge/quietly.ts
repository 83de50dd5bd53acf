/**
 * For calls whose result nobody waits for. If the call fails it resolves with `undefined` and shows no error: the application
 * does without the result, or soon asks again.
 */
export const quietly = <T>(call: Promise<T>): Promise<T | undefined> => call.catch(() => undefined)
