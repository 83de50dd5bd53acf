/** The keys of a poker table. */
import type { KeyboardEvent } from 'react'
import type { PokerTableState } from './poker_table_state'

const moves: Readonly<Record<string, (state: PokerTableState) => void>> = {
  f: (state) => state.fold(),
  c: (state) => state.checkOrCall(),
  k: (state) => state.checkOrCall(),
  r: (state) => state.raise(),
  a: (state) => state.allIn(),
}

/** Keyboards without Latin letters have these on the keys where others have them. */
const letterOf = ({ key, code }: KeyboardEvent) => (/^[a-z]$/i.test(key) ? key : code.replace('Key', '')).toLowerCase()

/** The slider is an input without text. */
const isTyping = (target: EventTarget) => target instanceof HTMLInputElement && target.type !== 'range'

/** A letter is a move: it does nothing while somebody types, holds it down, or means a shortcut. */
export const pressPokerKey = (state: PokerTableState, event: KeyboardEvent) => {
  if (event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return
  const { key, repeat, target } = event
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    event.preventDefault()
    state.setRaise(state.raiseAmount + (key === 'ArrowUp' ? 1 : -1) * state.poker.big)
  } else if (!repeat && !isTyping(target)) moves[letterOf(event)]?.(state)
}
