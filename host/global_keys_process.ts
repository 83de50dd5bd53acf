/**
 * Hears keys and mouse buttons whatever program is in front, and tells only those that it was started with. Without a
 * display the library ends its process, which is why this is one of its own.
 */
import { UiohookKey, uIOhook } from 'uiohook-napi'
import type { KeyPress } from './global_keys'

/** The library's names where they aren't those of `KeyboardEvent.code`. */
const codes: Readonly<Record<string, string>> = {
  Ctrl: 'ControlLeft',
  CtrlRight: 'ControlRight',
  Alt: 'AltLeft',
  Shift: 'ShiftLeft',
  Meta: 'MetaLeft',
}

const codeOf = (name: string) =>
  /^[A-Z]$/.test(name) ? `Key${name}` : /^\d$/.test(name) ? `Digit${name}` : (codes[name] ?? name)

const keys = new Map<unknown, string>(Object.entries(UiohookKey).map(([name, number]) => [number, codeOf(name)]))
/** With the numbers of `MouseEvent.button`. */
const buttons = new Map<unknown, string>([
  [1, 'Mouse0'],
  [3, 'Mouse1'],
  [2, 'Mouse2'],
  [4, 'Mouse3'],
  [5, 'Mouse4'],
])

const wanted = new Set(process.argv.slice(2))
const held = new Set<string>()

const send = (press: KeyPress) => process.send?.(press)

const tell = (key: string | undefined, pressed: boolean) => {
  if (!key || !wanted.has(key)) {
    // which one it was is nobody's business
    if (pressed && held.size > 0) for (const pressed of [true, false]) send({ key: 'other', pressed })
    return
  }
  // a key that is held repeats itself
  if (held.has(key) === pressed) return
  if (pressed) held.add(key)
  else held.delete(key)
  send({ key, pressed })
}

uIOhook.on('keydown', ({ keycode }) => tell(keys.get(keycode), true))
uIOhook.on('keyup', ({ keycode }) => tell(keys.get(keycode), false))
uIOhook.on('mousedown', ({ button }) => tell(buttons.get(button), true))
uIOhook.on('mouseup', ({ button }) => tell(buttons.get(button), false))
uIOhook.start()
process.send?.('listening')
process.on('disconnect', () => process.exit())
