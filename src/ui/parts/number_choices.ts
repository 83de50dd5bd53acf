/** The numbers that a field offers: the usual ones and, wherever it came from, the one that it has. */
export const numberChoices = (usual: readonly number[], present: number) =>
  [...new Set([...usual, present])].sort((a, b) => a - b)
