/** The numbers that a field offers: the usual ones, and the present one even if it isn't among them. */
export const choicesIncluding = (usual: readonly number[], present: number) =>
  [...new Set([...usual, present])].sort((a, b) => a - b)
