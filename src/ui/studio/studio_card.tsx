/** The frame around each part of the studio. */
import type { ReactNode } from 'react'
import style from './studio_card.module.css'

interface StudioCardProps {
  readonly title: string
  /** Shown beside the title if there is room. */
  readonly hint?: string
  readonly children: ReactNode
}

export const StudioCard = ({ title, hint, children }: StudioCardProps) => (
  <section aria-label={title} className={style.card}>
    <header className={style.header}>
      <h2 className={style.title}>{title}</h2>
      {hint && <span className={style.hint}>{hint}</span>}
    </header>
    {children}
  </section>
)
