/**
 * Keyboard control for lists: the Tab key stops at a list only once, and the arrow keys move between its rows. Rows have the
 * attribute `data-row`, and can't be reached with Tab themselves.
 */
import type { FocusEvent, KeyboardEvent } from 'react'

const nextRow = (rows: readonly HTMLElement[], key: string) => {
  const at = rows.findIndex((row) => row.contains(document.activeElement))
  switch (key) {
    case 'ArrowDown':
      return rows[at + 1]
    case 'ArrowUp':
      return rows[at - 1]
    case 'Home':
      return rows[0]
    case 'End':
      return rows.at(-1)
    default:
      return undefined
  }
}

export const listKeys = {
  tabIndex: 0,

  /** If the list gets the focus by the Tab key, passes it on to the open row, or else to the first one. */
  onFocus({ currentTarget: list, target }: FocusEvent<HTMLElement>) {
    if (target !== list || !list.matches(':focus-visible')) return
    const open = list.querySelector<HTMLElement>('[data-row][aria-current]')
    const row = open ?? list.querySelector<HTMLElement>('[data-row]')
    row?.focus()
  },

  onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const { currentTarget: list, key, shiftKey, altKey } = event
    if (altKey) return
    if (key === 'Tab' && shiftKey) {
      // Shift+Tab would focus the list itself, and `onFocus` would send the focus back to the row
      list.tabIndex = -1
      setTimeout(() => {
        list.tabIndex = 0
      })
      return
    }
    const row = nextRow([...list.querySelectorAll<HTMLElement>('[data-row]')], key)
    if (!row) return
    event.preventDefault()
    row.focus()
  },
}
