/** The studio's hotkeys. They work while the person is in a call, also when another program, such as a game, is in front. */
import type { HotkeyView } from '../../../src/core_bridge/core'
import type { Session } from '../../page/session'
import type { StoredSetting } from '../../page/stored_setting'
import { equipmentOf } from '../voice/equipment'
import { demandFreeKey } from '../voice/hotkeys'
import { voiceOf } from '../voice/voice'
import type { StoredStudio } from './model'

const fixedActions = ['live', 'next', 'camera', 'mic']
const unbound = { key: '', label: '' }

export class Hotkeys {
  constructor(
    private readonly session: Session,
    private readonly stored: StoredSetting<StoredStudio>,
    private readonly act: (action: string) => void,
  ) {
    void stored.loaded.then(() => this.#listen())
  }

  /** All hotkeys. Each setup has one too, by its position in the list. */
  get view(): readonly HotkeyView[] {
    const { setups, hotkeys } = this.stored.current
    const actions = [...fixedActions, ...setups.map((_, index) => `setup${index + 1}`)]
    return actions.map((action) => hotkeys.find((one) => one.action === action) ?? { ...unbound, action })
  }

  /** Binds a key to an action, unless the key does something else already. */
  async bind(bound: HotkeyView) {
    const { settings } = equipmentOf(this.session)
    await Promise.all([this.stored.loaded, settings.loaded])
    if (bound.key) {
      const taken = this.view.flatMap(({ action, key }) => (action === bound.action ? [] : key))
      demandFreeKey(settings.current, bound.key, taken)
    }
    // a setup that was deleted may still have had this key
    const others = this.stored.current.hotkeys.filter(({ action, key }) => action !== bound.action && key !== bound.key)
    await this.stored.change({ hotkeys: bound.key ? [...others, bound] : others })
    this.#listen()
  }

  #listen() {
    const { hotkeys } = this.stored.current
    voiceOf(this.session).moreHotkeys = {
      keys: hotkeys.map(({ key }) => key),
      press: (pressed) => {
        const action = hotkeys.find(({ key }) => key === pressed)?.action
        if (action) this.act(action)
      },
    }
  }
}
