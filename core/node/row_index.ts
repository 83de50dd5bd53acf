/** Finds the rows of one owner in a scope that contains those of the whole node, without reading them all. */
export class RowIndex<T> {
  readonly #ids = new Map<string, Set<string>>()
  readonly #owners = new Map<string, readonly string[]>()

  constructor(
    private readonly read: (id: string) => T | undefined,
    private readonly ownersOf: (value: T) => readonly string[],
  ) {}

  /** The rows of an owner: a community, an account or anything else. */
  of(owner: string): readonly (readonly [id: string, value: T])[] {
    return this.idsOf(owner).flatMap((id) => {
      const value = this.read(id)
      return value === undefined ? [] : [[id, value] as const]
    })
  }

  get ids(): readonly string[] {
    return [...this.#owners.keys()]
  }

  idsOf(owner: string): readonly string[] {
    return [...(this.#ids.get(owner) ?? [])]
  }

  /** Updates the index after a row was written, or a change of it undone. */
  update(id: string, value = this.read(id)) {
    const before = this.#owners.get(id) ?? []
    const owners = value === undefined ? [] : this.ownersOf(value)
    for (const owner of before) if (!owners.includes(owner)) this.#forget(id, owner)
    for (const owner of owners) this.#ids.set(owner, (this.#ids.get(owner) ?? new Set()).add(id))
    if (owners.length > 0) this.#owners.set(id, owners)
    else this.#owners.delete(id)
  }

  #forget(id: string, owner: string) {
    const ids = this.#ids.get(owner)
    ids?.delete(id)
    if (ids?.size === 0) this.#ids.delete(owner)
  }
}
