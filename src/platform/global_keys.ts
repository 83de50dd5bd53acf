/**
 * Keys that work while another program is in front. They are named like `KeyboardEvent.code`, and mouse buttons "Mouse" with
 * the number of `MouseEvent.button`. They are heard in Velwyn's own window too.
 */
import { callHost } from './host'
import { bindGlobalKeys, globalKeyPresses } from './host_operations'

/** Any other key, told only while one of those that were asked for is held: both together mean something else. */
const anyOther = 'other'

interface Listener {
  readonly keys: readonly string[]
  readonly onPress: (key: string, pressed: boolean) => void
}

const listeners = new Set<Listener>()
let following = false

const tell = (key: string, pressed: boolean) => {
  for (const { keys, onPress } of [...listeners]) {
    try {
      if (key === anyOther || keys.includes(key)) onPress(key, pressed)
    } catch (error) {
      reportError(error) // one listener's fault silences no other
    }
  }
}

const follow = async () => {
  if (following) return
  following = true
  try {
    for (;;) for (const { key, pressed } of await callHost(globalKeyPresses, {})) tell(key, pressed)
  } catch {
    following = false // the host has gone, and this page with it
  }
}

let bound = Promise.resolve(false)

/**
 * False where they can't be heard: then they work in Velwyn's windows only. One after the other, since the host forgets a
 * binding for the next.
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
