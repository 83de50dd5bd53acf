/**
 * Listens to the keys and mouse buttons of all programs, and reports only those that it was started with. It is a process of
 * its own, because the library ends its process if there is no display.
 */
import { UiohookKey, uIOhook } from 'uiohook-napi'
import type { KeyPress } from './global_keys'

/** The library's names that differ from those of `KeyboardEvent.code`. */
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
/** By the library's numbers, which differ from those of `MouseEvent.button`. */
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

const report = (key: string | undefined, pressed: boolean) => {
  if (!key || !wanted.has(key)) {
    // together with a held key this is another shortcut. Its own name isn't sent, since that would show what the person types.
    if (pressed && held.size > 0) {
      send({ key: 'other', pressed: true })
      send({ key: 'other', pressed: false })
    }
    return
  }
  // a held key is reported again and again
  if (held.has(key) === pressed) return
  if (pressed) held.add(key)
  else held.delete(key)
  send({ key, pressed })
}

uIOhook.on('keydown', ({ keycode }) => report(keys.get(keycode), true))
uIOhook.on('keyup', ({ keycode }) => report(keys.get(keycode), false))
uIOhook.on('mousedown', ({ button }) => report(buttons.get(button), true))
uIOhook.on('mouseup', ({ button }) => report(buttons.get(button), false))
uIOhook.start()
process.send?.('listening')
process.on('disconnect', () => process.exit())
