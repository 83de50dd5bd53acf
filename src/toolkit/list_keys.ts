/**
 * Makes a list one stop of the Tab key: inside, the arrow keys go from row to row. Rows carry `data-row` and can't be
 * reached with Tab themselves.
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

  /** Whoever comes with Tab arrives at the open row, or at the first one. */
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
      // the way back leads past the list itself, which would send the focus here again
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
