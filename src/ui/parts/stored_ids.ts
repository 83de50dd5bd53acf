/** Ids of things that the person has closed or hidden on this device. They are stored over restarts. */
import { observableRef } from 'mobx'
import { recall, remember, valuesIn } from '../../core_bridge/memory'

export class StoredIds {
  @observableRef private accessor ids: ReadonlySet<string> = new Set()

  constructor(private readonly setting: string) {}

  async load() {
    const { ids } = valuesIn(await recall(this.setting))
    if (Array.isArray(ids)) this.ids = new Set(ids.map(String))
  }

  has(id: string) {
    return this.ids.has(id)
  }

  add(id: string) {
    return this.#store([...this.ids, id])
  }

  drop(ids: readonly string[]) {
    return this.#store([...this.ids].filter((id) => !ids.includes(id)))
  }

  #store(ids: readonly string[]) {
    this.ids = new Set(ids)
    return remember(this.setting, JSON.stringify({ ids }))
  }
}
