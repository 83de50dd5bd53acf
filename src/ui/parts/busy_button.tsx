/** A button that can't be pressed while its action runs, but keeps the focus. So keyboard users don't lose their position. */
import Button, { type ButtonProps } from '@mui/material/Button'
import type { MouseEvent } from 'react'

interface BusyButtonProps extends ButtonProps {
  readonly busy: boolean
}

/** While it is busy, a submit button must not submit its form. Enter in a field clicks it too. */
const doNothing = (event: MouseEvent) => event.preventDefault()

export const BusyButton = ({ busy, onClick, ...props }: BusyButtonProps) => (
  <Button {...props} aria-disabled={busy || undefined} onClick={busy ? doNothing : onClick} />
)
