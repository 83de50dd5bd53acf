/**
 * Attaches a value to each node, session or other owner. `make` creates it when it is first needed. Features store their state
 * there, so that the owner's class needn't know about them.
 */
export const part = <O extends object, T>(make: (owner: O) => T) => {
  const values = new WeakMap<O, { readonly value: T }>()
  return (owner: O): T => {
    const entry = values.get(owner) ?? { value: make(owner) }
    values.set(owner, entry)
    return entry.value
  }
}
