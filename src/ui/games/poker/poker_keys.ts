/** The keyboard shortcuts of a poker table. */
import type { KeyboardEvent } from 'react'
import type { PokerTableState } from './poker_table_state'

const moves: Readonly<Record<string, (state: PokerTableState) => void>> = {
  f: (state) => state.fold(),
  c: (state) => state.checkOrCall(),
  k: (state) => state.checkOrCall(),
  r: (state) => state.raise(),
  a: (state) => state.allIn(),
}

/** The letter of a key. On keyboards without Latin letters, the position of the key decides. */
const letterOf = ({ key, code }: KeyboardEvent) => (/^[a-z]$/i.test(key) ? key : code.replace('Key', '')).toLowerCase()

/** The slider is an input too, but nobody types text there. */
const isTyping = (target: EventTarget) => target instanceof HTMLInputElement && target.type !== 'range'

/** Plays a move by its letter. Does nothing while the person types text, holds the key down or presses Ctrl, Alt or Meta. */
export const pressPokerKey = (state: PokerTableState, event: KeyboardEvent) => {
  if (event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return
  const { key, repeat, target } = event
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    event.preventDefault()
    const { big: bigBlind } = state.poker
    state.setRaise(state.raiseAmount + (key === 'ArrowUp' ? bigBlind : -bigBlind))
  } else if (!repeat && !isTyping(target)) moves[letterOf(event)]?.(state)
}
