/** How long something takes, in milliseconds: the shortest of some attempts, because the machine may be busy during others. */
export const shortestMs = async (act: () => Promise<unknown>) => {
  const times: number[] = []
  for (let i = 0; i < 5; i++) {
    const start = performance.now()
    await act()
    times.push(performance.now() - start)
  }
  return Math.min(...times)
}
