/**
 * The outermost element of a table's screen. It takes the keyboard focus when it appears, and later whenever no other element
 * has it, for example because the pressed button was disabled.
 */
import { type ComponentProps, useEffect, useRef } from 'react'
import { useL } from '../../l10n/use_l'
import style from './table_area.module.css'

export const TableArea = (section: ComponentProps<'section'>) => {
  const l = useL()
  const area = useRef<HTMLElement>(null)
  useEffect(() => area.current?.focus({ preventScroll: true }), [])
  useEffect(() => {
    // the table may be in a window of its own
    const { activeElement: focused, body } = area.current?.ownerDocument ?? document
    if (focused === body || focused?.matches(':disabled')) area.current?.focus({ preventScroll: true })
  })
  return <section ref={area} tabIndex={-1} aria-label={l.pokerTableLabel} className={style.area} {...section} />
}
