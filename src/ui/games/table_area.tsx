/**
 * Everything of a table. Whoever comes by keyboard goes on from here, also when the button that they pressed can't be pressed
 * any more.
 */
import { type ComponentProps, useEffect, useRef } from 'react'
import { useL } from '../../l10n/use_l'
import style from './table_area.module.css'

export const TableArea = (section: ComponentProps<'section'>) => {
  const l = useL()
  const area = useRef<HTMLElement>(null)
  useEffect(() => area.current?.focus({ preventScroll: true }), [])
  useEffect(() => {
    // tables have windows of their own, too
    const { activeElement: focused, body } = area.current?.ownerDocument ?? document
    if (focused === body || focused?.matches(':disabled')) area.current?.focus({ preventScroll: true })
  })
  return <section ref={area} tabIndex={-1} aria-label={l.pokerTableLabel} className={style.area} {...section} />
}
