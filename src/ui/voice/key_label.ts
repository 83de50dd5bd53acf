/** Translates the name of a key, which the core gives in English. */
import type { L } from '../../l10n/gen/l'

export const keyLabel = (l: L, label: string) =>
  label
    .split(' + ')
    .map((one) => oneLabel(l, one))
    .join(' + ')

const oneLabel = (l: L, label: string) => {
  const [, numbered, number] = /^(Mouse button|Numpad|Key) (\d+)$/.exec(label) ?? []
  if (numbered === 'Mouse button') return l.keyLabelMouseButton(Number(number))
  if (numbered) return numbered === 'Numpad' ? l.keyLabelNumpad(Number(number)) : l.keyLabelKey(Number(number))
  const [, side, modifier = ''] = /^(Left|Right) (Shift|Ctrl|Alt|Windows|Super)$/.exec(label) ?? []
  const names: Readonly<Record<string, string>> = {
    'Middle mouse button': l.keyLabelMiddleMouse,
    'Caps Lock': l.keyLabelCapsLock,
    Space: l.keyLabelSpace,
    Shift: l.keyLabelShift,
    Ctrl: l.keyLabelCtrl,
  }
  const name = names[modifier] ?? modifier
  if (side) return side === 'Left' ? l.keyLabelLeft(name) : l.keyLabelRight(name)
  return names[label] ?? label
}
