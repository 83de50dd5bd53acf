/**
 * Global hotkeys, which work while another program is in front and in Velwyn's own windows. Keys have the names of
 * `KeyboardEvent.code`, and mouse buttons "Mouse" with the number of `MouseEvent.button`.
 */
import { callHost } from './host'
import { bindGlobalKeys, globalKeyPresses } from './host_operations'

/** The name under which the host reports keys that no listener wants. */
const anyOther = 'other'

interface Listener {
  readonly keys: readonly string[]
  readonly onPress: (key: string, pressed: boolean) => void
}

const listeners = new Set<Listener>()
let following = false

const report = (key: string, pressed: boolean) => {
  for (const { keys, onPress } of [...listeners]) {
    try {
      if (key === anyOther || keys.includes(key)) onPress(key, pressed)
    } catch (error) {
      reportError(error) // an error in one listener doesn't keep the key from the others
    }
  }
}

const follow = async () => {
  if (following) return
  following = true
  try {
    for (;;) {
      // the host answers when keys were pressed or released
      const presses = await callHost(globalKeyPresses, {})
      for (const { key, pressed } of presses) report(key, pressed)
    }
  } catch {
    following = false // the connection to the host is lost, and with it this page
  }
}

/** The last call of `bindAll`. */
let bound = Promise.resolve(false)

/**
 * Has the host listen to the keys of all listeners. Resolves with false if the system doesn't allow that: the keys then only
 * work in Velwyn's windows. Calls run one after the other, because each replaces the keys of the one before.
 */
const bindAll = () => {
  bound = bound.then(async () => {
    const keys = new Set([...listeners].flatMap((listener) => listener.keys))
    try {
      return await callHost(bindGlobalKeys, { keys: [...keys] })
    } catch {
      return false
    }
  })
  return bound
}

/**
 * Calls `onPress` for each press and release of these keys, until `end` is called. While one of them is held, all other keys are
 * reported too, as "other": together they are another shortcut. `worksEverywhere` resolves with whether the keys also work while
 * another program is in front.
 */
export const listenToGlobalKeys = (keys: Listener['keys'], onPress: Listener['onPress']) => {
  const listener = { keys, onPress }
  listeners.add(listener)
  follow()
  const end = () => {
    if (listeners.delete(listener)) bindAll()
  }
  return { worksEverywhere: bindAll(), end }
}
