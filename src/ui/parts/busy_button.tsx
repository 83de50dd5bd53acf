/**
 * A button that can't be pressed while its action runs, but keeps the focus. So keyboard users don't lose their position. If the
 * action takes a while, a progress circle turns in the button that was pressed.
 */
import Button, { type ButtonProps } from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import { type MouseEvent, useEffect, useState } from 'react'
import style from './busy_button.module.css'

interface BusyButtonProps extends ButtonProps {
  readonly busy: boolean
}

export const BusyButton = ({ busy, onClick, children, ...props }: BusyButtonProps) => {
  const [pressed, setPressed] = useState(false)
  useEffect(() => (busy ? () => setPressed(false) : undefined), [busy])
  const press = (event: MouseEvent<HTMLButtonElement>) => {
    // a submit button must not submit its form a second time. Enter in a field clicks it too.
    if (busy) return event.preventDefault()
    setPressed(true)
    onClick?.(event)
  }
  const showsCircle = busy && pressed
  return (
    <Button {...props} aria-disabled={busy || undefined} onClick={press}>
      <span className={showsCircle ? style.behind : undefined}>{children}</span>
      {showsCircle && <CircularProgress aria-hidden className={style.circle} size={20} color="inherit" />}
    </Button>
  )
}
