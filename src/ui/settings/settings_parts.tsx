/** What the pages of the settings are made of: headings, each above a card of rows. */
import type { ReactNode } from 'react'
import style from './settings_parts.module.css'

interface Holds {
  readonly children: ReactNode
}

export const SettingsView = ({ children }: Holds) => <div className={style.page}>{children}</div>

export const SettingsHeading = ({ children }: Holds) => <h3 className={style.heading}>{children}</h3>

/** Its rows are divided by lines. */
export const SettingsCard = ({ children }: Holds) => <div className={style.card}>{children}</div>

/** Something with what belongs to it at the other end. */
export const SettingsRow = ({ children }: Holds) => <div className={style.row}>{children}</div>

interface SettingsActionProps {
  readonly 'data-key': string
  readonly icon: ReactNode
  readonly label: string
  /** It takes something away for good. */
  readonly danger?: boolean
  readonly onClick: () => void
}

/** A row that does something. */
export const SettingsAction = ({ icon, label, danger, ...button }: SettingsActionProps) => (
  <button type="button" className={`${style.action} ${danger ? style.danger : ''}`} {...button}>
    {icon}
    {label}
  </button>
)
