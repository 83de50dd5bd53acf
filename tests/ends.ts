/** What a test starts ends with its file, however that ends: a process left over would keep the whole run from ending. */
const ends = new Set<() => unknown>()

export const endsWithTests = (end: () => unknown) => {
  ends.add(end)
}

export const endAll = async () => {
  await Promise.allSettled([...ends].map((end) => end()))
  ends.clear()
}
