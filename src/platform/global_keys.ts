/**
 * Keys that work while another program is in front. They are named like `KeyboardEvent.code`, and mouse buttons "Mouse" with
 * the number of `MouseEvent.button`. They are heard in Velwyn's own window too.
 */
import { callHost } from './host'
import { bindGlobalKeys, globalKeyPresses } from './host_operations'

interface Listener {
  readonly keys: readonly string[]
  readonly onPress: (key: string, pressed: boolean) => void
}

const listeners = new Set<Listener>()
let following = false

const follow = async () => {
  if (following) return
  following = true
  try {
    for (;;) {
      for (const { key, pressed } of await callHost(globalKeyPresses, {})) {
        for (const { keys, onPress } of [...listeners]) if (keys.includes(key)) onPress(key, pressed)
      }
    }
  } catch {
    following = false // the host has gone, and this page with it
  }
}

/** False where they can't be heard: then they work in Velwyn's windows only. */
const bindAll = async () => {
  const keys = new Set([...listeners].flatMap((listener) => listener.keys))
  return callHost(bindGlobalKeys, { keys: [...keys] }).catch(() => false)
}

/** Tells each press and release of these keys until `end` is called. `heard` says whether other programs let them through. */
export const hearGlobalKeys = (keys: Listener['keys'], onPress: Listener['onPress']) => {
  const listener = { keys, onPress }
  listeners.add(listener)
  follow()
  const end = () => {
    if (listeners.delete(listener)) bindAll()
  }
  return { heard: bindAll(), end }
}
