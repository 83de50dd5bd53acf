/** A button that keeps the focus while what it began is under way: whoever uses the keyboard stays where they are. */
import Button, { type ButtonProps } from '@mui/material/Button'
import type { MouseEvent } from 'react'

interface BusyButtonProps extends ButtonProps {
  readonly busy: boolean
}

/** The click of a button that submits a form submits it, and so does Enter in a field. */
const doNothing = (event: MouseEvent) => event.preventDefault()

export const BusyButton = ({ busy, onClick, ...props }: BusyButtonProps) => (
  <Button {...props} aria-disabled={busy || undefined} onClick={busy ? doNothing : onClick} />
)
