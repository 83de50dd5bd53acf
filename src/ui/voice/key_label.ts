/** Translates the name of a key, which the core gives in English. */
import type { L } from '../../l10n/gen/l'

/**
 * Each part of a combination is translated by itself and the separator is put back, so "Ctrl +
 * Numpad 5" passes "Ctrl" and "Numpad 5" to `oneLabel`.
 */
export const keyLabel = (l: L, label: string) =>
  label
    .split(' + ')
    .map((one) => oneLabel(l, one))
    .join(' + ')

const oneLabel = (l: L, label: string) => {
  const [, numberedKey, digits] = /^(Mouse button|Numpad|Key) (\d+)$/.exec(label) ?? []
  // This is NaN if the label has no number, but then `numberedKey` is undefined too and none of
  // the three cases below uses it.
  const number = Number(digits)
  if (numberedKey === 'Mouse button') return l.keyLabelMouseButton(number)
  if (numberedKey === 'Numpad') return l.keyLabelNumpad(number)
  if (numberedKey === 'Key') return l.keyLabelKey(number)
  const names: Readonly<Record<string, string>> = {
    'Middle mouse button': l.keyLabelMiddleMouse,
    'Caps Lock': l.keyLabelCapsLock,
    Space: l.keyLabelSpace,
    Shift: l.keyLabelShift,
    Ctrl: l.keyLabelCtrl,
  }
  // Names without an entry, such as Alt, stay as the core gives them.
  const translated = (name: string) => names[name] ?? name
  const [, side, modifier = ''] = /^(Left|Right) (Shift|Ctrl|Alt|Windows|Super)$/.exec(label) ?? []
  if (side === 'Left') return l.keyLabelLeft(translated(modifier))
  if (side === 'Right') return l.keyLabelRight(translated(modifier))
  return translated(label)
}
