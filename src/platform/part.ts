/**
 * Something that belongs to each node, session or other owner and is made when it is first asked for: features keep there what
 * they need between two questions, and their owner knows nothing of them.
 */
export const part = <O extends object, T>(make: (owner: O) => T) => {
  const made = new WeakMap<O, { readonly value: T }>()
  return (owner: O): T => {
    const known = made.get(owner) ?? { value: make(owner) }
    made.set(owner, known)
    return known.value
  }
}
