/**
 * Attaches a value to each node, session or other owner, which is made when it is first needed. Features store their state
 * there, so that the owner's class needn't know about them.
 */
export const part = <O extends object, T>(make: (owner: O) => T) => {
  const made = new WeakMap<O, { readonly value: T }>()
  return (owner: O): T => {
    const known = made.get(owner) ?? { value: make(owner) }
    made.set(owner, known)
    return known.value
  }
}
