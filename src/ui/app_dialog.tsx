/** The frame of every dialog: title, body, actions. On small screens it is a page of its own with a way back. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import IconButton from '@mui/material/IconButton'
import type { FormEvent, ReactNode } from 'react'
import { useL } from '../l10n/use_l'
import { useDismiss, useIsPage } from '../toolkit/launchers'
import style from './app_dialog.module.css'

interface AppDialogProps {
  readonly title: ReactNode
  readonly children: ReactNode
  /** Buttons, the most important one last. */
  readonly actions?: ReactNode
  /** What Enter in a field does, and a button of the type "submit". */
  readonly onSubmit?: () => void
}

export const AppDialog = ({ title, children, actions, onSubmit }: AppDialogProps) => {
  const l = useL()
  const dismiss = useDismiss()
  const page = useIsPage()
  const heading = (
    <DialogTitle className={style.title}>
      <span className={style.titleText}>{title}</span>
    </DialogTitle>
  )
  const frame = (
    <>
      {page ? (
        <div className={style.pageTitle}>
          <IconButton data-key="dialog-close" aria-label={l.actionClose} disabled={!dismiss} onClick={dismiss}>
            <CloseIcon />
          </IconButton>
          {heading}
        </div>
      ) : (
        heading
      )}
      <DialogContent className={style.body}>{children}</DialogContent>
      {actions && (
        <DialogActions disableSpacing className={page ? style.pageActions : style.actions}>
          {actions}
        </DialogActions>
      )}
    </>
  )
  if (!onSubmit) return frame
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSubmit()
  }
  return (
    <form className={style.form} onSubmit={submit} noValidate>
      {frame}
    </form>
  )
}
