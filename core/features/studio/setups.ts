/** Setups: saved arrangements of the studio's picture. */
import type { SetupView } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { randomId } from '../../model/ids'
import type { StoredSetting } from '../../page/stored_setting'
import { mostSetups, type Setup, type StoredStudio } from './model'

/**
 * A camera that is chosen but hidden counts as none.
 */
const viewOf = ({ id, name, source, cameraId, place }: Setup): SetupView => ({
  setupId: id,
  name,
  description: '',
  // the browser doesn't tell which screen it was
  screenNumber: source.startsWith('screen') ? 1 : 0,
  withCamera: cameraId !== '' && place.visible,
})

export class Setups {
  constructor(private readonly stored: StoredSetting<StoredStudio>) {}

  get view() {
    return this.stored.current.setups.map(viewOf)
  }

  /**
   * Returns the very object that is in the list, not a copy. `rename` and `#without` rely on that
   * to recognize it.
   */
  async get(id: string): Promise<Setup> {
    await this.stored.loaded
    const setup = this.stored.current.setups.find((one) => one.id === id)
    if (!setup) throw new CoreError('That setup was deleted.')
    return setup
  }

  /** Saves the present arrangement as a new setup. */
  async save(name: string, source: string) {
    await this.stored.loaded
    const { setups, arrangement } = this.stored.current
    if (setups.length >= mostSetups) throw new CoreError('You have 20 setups. Delete one to save another.')
    if (setups.some((setup) => setup.name === name)) throw new CoreError('Another setup has that name.')
    const id = randomId()
    // One change stores the setup and makes it the current one.
    await this.stored.change({ setups: [...setups, { ...arrangement, id, name, source }], setupId: id })
    return id
  }

  /** Replaces a setup by the present arrangement. */
  async update(id: string, source: string) {
    const { name } = await this.get(id)
    // The setup keeps its id, name and position. `get` has waited for the stored data, so the
    // arrangement read here is the loaded one.
    await this.#replace({ ...this.stored.current.arrangement, id, name, source })
    await this.stored.change({ setupId: id })
  }

  /** Returns false if another setup has that name. */
  async rename(id: string, name: string) {
    const setup = await this.get(id)
    // A setup may keep its own name: that returns true.
    if (this.stored.current.setups.some((other) => other.name === name && other !== setup)) return false
    await this.#replace({ ...setup, name })
    return true
  }

  /**
   * The position counts in the list without this setup: moving A to 1 in A, B, C gives B, A, C.
   * One past the end puts it last. Hotkeys such as `setup2` belong to positions, so a move changes
   * which setup they apply.
   */
  async move(id: string, position: number) {
    const setup = await this.get(id)
    await this.stored.change({ setups: this.#without(setup).toSpliced(position, 0, setup) })
  }

  async delete(id: string) {
    await this.stored.change({ setups: this.#without(await this.get(id)) })
  }

  /**
   * Compares objects, not ids: pass what `get` returned, with no other change in between. A copy
   * would remove nothing.
   */
  #without(setup: Setup) {
    return this.stored.current.setups.filter((other) => other !== setup)
  }

  /**
   * Compares ids, since the replacement is a new object. An id that isn't in the list changes no
   * setup.
   */
  #replace(setup: Setup) {
    return this.stored.change({
      setups: this.stored.current.setups.map((other) => (other.id === setup.id ? setup : other)),
    })
  }
}
