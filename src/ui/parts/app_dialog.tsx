/**
 * The frame of every dialog: a title, what it holds, what went wrong, and its buttons. On small screens it is a page of its
 * own with a way back.
 */
import CloseIcon from '@mui/icons-material/CloseRounded'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import type { FormEvent, KeyboardEvent, ReactNode, SyntheticEvent } from 'react'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { bringIntoView } from '../../toolkit/bring_into_view'
import { useDismiss, useIsPage } from '../../toolkit/launchers'
import style from './app_dialog.module.css'
import { BusyButton } from './busy_button'
import { IconAction } from './icon_action'

export interface AppDialogProps {
  readonly title: string
  readonly children: ReactNode
  /** Of what it holds, in pixels; a small window narrows it. */
  readonly width?: number
  /** For what scrolls by itself: how high that is, where there is room. */
  readonly height?: number
  /** What the dialog is for: its main button, which Enter in a field presses too. */
  readonly action?: Action
  /** The action is under way. */
  readonly busy?: boolean
  /** It goes on without the dialog, which may be closed meanwhile. */
  readonly goesOn?: boolean
  /** Why it didn't work. */
  readonly error?: string
  /** Something in its fields has changed: the error may no longer hold. */
  readonly onCorrect?: () => void
  /** On the button that only closes the dialog. */
  readonly closeLabel?: string
  /** There is no field to begin in: the last button has the focus. */
  readonly focusButton?: boolean
}

const stop = (event: SyntheticEvent) => {
  event.preventDefault()
  event.stopPropagation()
}

/** What is under way is done with what the fields hold now. They keep the focus, and closing the dialog its keys. */
const holdStill = {
  'aria-busy': true,
  onClickCapture: stop,
  onMouseDownCapture: stop,
  onBeforeInputCapture: stop,
  onKeyDownCapture: (event: KeyboardEvent) => event.key !== 'Tab' && event.key !== 'Escape' && stop(event),
}

export const AppDialog = (props: AppDialogProps) => {
  const { title, children, width, height, action, busy = false, goesOn, error, onCorrect, focusButton } = props
  const l = useL()
  const dismiss = useDismiss()
  const page = useIsPage()
  const { closeLabel = action ? l.actionCancel : l.actionClose } = props
  const heading = (
    <DialogTitle className={style.title}>
      <span className={style.titleText}>{title}</span>
    </DialogTitle>
  )
  const frame = (
    <>
      {page ? (
        <div className={style.pageTitle}>
          <IconAction
            size="medium"
            data-key="dialog-close"
            label={l.actionClose}
            autoFocus={focusButton && !action}
            onClick={dismiss}
          >
            <CloseIcon />
          </IconAction>
          {heading}
        </div>
      ) : (
        heading
      )}
      <DialogContent className={style.body}>
        <div
          {...(busy && holdStill)}
          className={style.content}
          style={{ width, ...(height && { flex: `1 1 ${height}px`, minHeight: 0 }) }}
        >
          {children}
          {error !== undefined && (
            <p role="alert" ref={bringIntoView} className={style.error}>
              {error}
            </p>
          )}
        </div>
      </DialogContent>
      {(action || !page) && (
        <DialogActions disableSpacing className={page ? style.pageActions : style.actions}>
          {/* a page has its way back at the top, and small windows need the room */}
          {!page && (
            <BusyButton
              data-key="dialog-cancel"
              busy={busy && !goesOn}
              autoFocus={focusButton && !action}
              onClick={dismiss}
            >
              {closeLabel}
            </BusyButton>
          )}
          {action && (
            <BusyButton
              type="submit"
              data-key={action.key}
              variant="contained"
              color={action.danger ? 'error' : 'primary'}
              busy={busy}
              disabled={action.disabled}
              autoFocus={focusButton}
            >
              {action.label}
            </BusyButton>
          )}
        </DialogActions>
      )}
    </>
  )
  if (!action) return frame
  const submit = (event: FormEvent) => {
    event.preventDefault()
    action.run()
  }
  return (
    <form className={style.form} onSubmit={submit} onChange={onCorrect} noValidate>
      {frame}
    </form>
  )
}
