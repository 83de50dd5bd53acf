/** Moves between the buttons of a grid with the arrow keys. The Tab key stops at the grid only once. */
import type { KeyboardEvent } from 'react'

const isElement = (cell: Element): cell is HTMLElement => 'focus' in cell

const columnsOf = (cells: readonly HTMLElement[]) => {
  const secondRow = cells.findIndex(({ offsetTop }) => offsetTop > (cells[0]?.offsetTop ?? 0))
  return secondRow < 0 ? cells.length : secondRow
}

export const moveInGrid = (event: KeyboardEvent) => {
  const cells = [...event.currentTarget.children].filter(isElement)
  const steps: Readonly<Record<string, number>> = {
    ArrowLeft: -1,
    ArrowRight: 1,
    ArrowUp: -columnsOf(cells),
    ArrowDown: columnsOf(cells),
  }
  const step = steps[event.key]
  if (step === undefined) return
  event.preventDefault()
  cells[cells.findIndex((cell) => cell.matches(':focus')) + step]?.focus()
}
