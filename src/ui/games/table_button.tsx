/** The button of all table screens and of the builder. It is disabled if there is no `onPress`. */
import Button from '@mui/material/Button'
import type { ReactNode } from 'react'
import style from './table_button.module.css'

interface TableButtonProps {
  /** The element's `data-key`, by which tests find it. */
  readonly name: string
  readonly label: string
  readonly onPress: (() => void) | false
  readonly danger?: boolean
  readonly icon?: ReactNode
}

export const TableButton = ({ name, label, onPress, danger = false, icon }: TableButtonProps) => (
  <Button
    data-key={name}
    className={danger ? style.danger : style.button}
    startIcon={icon}
    disabled={!onPress}
    aria-label={label}
    onClick={onPress || undefined}
  >
    {/* hidden in narrow headers if there is an icon */}
    <span data-label>{label}</span>
  </Button>
)
