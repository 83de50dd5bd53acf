/** The parts of which settings pages consist: headings, and below each a card with rows. */
import type { ReactNode } from 'react'
import style from './settings_parts.module.css'

interface ChildrenProps {
  readonly children: ReactNode
}

export const SettingsView = ({ children }: ChildrenProps) => <div className={style.page}>{children}</div>

export const SettingsHeading = ({ children }: ChildrenProps) => <h3 className={style.heading}>{children}</h3>

/** A card; there are lines between its rows. */
export const SettingsCard = ({ children }: ChildrenProps) => <div className={style.card}>{children}</div>

/** A row with a label at the start and its value or button at the end. */
export const SettingsRow = ({ children }: ChildrenProps) => <div className={style.row}>{children}</div>

interface SettingsActionProps {
  readonly 'data-key': string
  readonly icon: ReactNode
  readonly label: string
  /** The action can't be undone, and is shown in red. */
  readonly danger?: boolean
  readonly onClick: () => void
}

/** A row that runs an action when it is clicked. */
export const SettingsAction = ({ icon, label, danger, ...button }: SettingsActionProps) => (
  <button type="button" className={`${style.action} ${danger ? style.danger : ''}`} {...button}>
    {icon}
    {label}
  </button>
)
