/**
 * Ends what a test file has started (programs, browsers, nodes), even if the test fails: a remaining process would keep the
 * whole run from ending.
 */
const ends = new Set<() => unknown>()

export const endAfterTests = (end: () => unknown) => {
  ends.add(end)
}

export const endAll = async () => {
  await Promise.allSettled([...ends].map((end) => end()))
  ends.clear()
}
