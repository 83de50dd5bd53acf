/**
 * The frame of every dialog: its title, its content, an error if there is one, and the buttons. On small screens it is a page
 * with a close button at the top.
 */
import CloseIcon from '@mui/icons-material/CloseRounded'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import { type FormEvent, type KeyboardEvent, type ReactNode, type SyntheticEvent, useEffect, useState } from 'react'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { bringIntoView } from '../../toolkit/bring_into_view'
import { useDismiss, useIsPage } from '../../toolkit/launchers'
import { useTypeAhead } from '../../toolkit/type_ahead'
import style from './app_dialog.module.css'
import { BusyButton } from './busy_button'
import { IconAction } from './icon_action'

export interface AppDialogProps {
  readonly title: string
  readonly children: ReactNode
  /** The width of the content in pixels. A small window makes it narrower. */
  readonly width?: number
  /** For content that scrolls by itself: its height in pixels, if the window has room for that. */
  readonly height?: number
  /** The main button. Enter in a field presses it too. */
  readonly action?: Action
  /** The action is running. */
  readonly busy?: boolean
  /** The action continues if the dialog is closed. */
  readonly runsInBackground?: boolean
  /** Why the action failed. */
  readonly error?: string
  /** Called when a field changes, since `error` may not be true any more. */
  readonly onCorrect?: () => void
  /** The text of the button that only closes the dialog. */
  readonly closeLabel?: string
  /** The dialog has no field that could get the focus, so its last button gets it. */
  readonly focusButton?: boolean
}

/** After this time, a dialog says in words that its action still runs. */
const longWaitMs = 3000

const LongWait = () => {
  const l = useL()
  const [isLong, setLong] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), longWaitMs)
    return () => clearTimeout(timer)
  }, [])
  return (
    isLong && (
      <p role="status" className={style.text}>
        {l.actionTakesLong}
      </p>
    )
  )
}

const stop = (event: SyntheticEvent) => {
  event.preventDefault()
  event.stopPropagation()
}

const lockedContent = {
  'aria-busy': true,
  onClickCapture: stop,
  onMouseDownCapture: stop,
  onBeforeInputCapture: stop,
}

export const AppDialog = (props: AppDialogProps) => {
  const {
    title,
    children,
    width,
    height,
    action,
    busy = false,
    runsInBackground,
    error,
    onCorrect,
    focusButton,
  } = props
  const l = useL()
  const typeLater = useTypeAhead(busy)
  const dismiss = useDismiss()
  const isPage = useIsPage()
  const { closeLabel = action ? l.actionCancel : l.actionClose } = props
  const heading = (
    <DialogTitle className={style.title}>
      <span className={style.titleText}>{title}</span>
    </DialogTitle>
  )
  const frame = (
    <>
      {isPage ? (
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
          {...(busy && lockedContent)}
          className={style.content}
          style={{ width, ...(height && { flex: `1 1 ${height}px`, minHeight: 0 }) }}
        >
          {children}
          {busy && <LongWait />}
          {error !== undefined && (
            <p role="alert" ref={bringIntoView} className={style.error}>
              {error}
            </p>
          )}
        </div>
      </DialogContent>
      {(action || !isPage) && (
        <DialogActions disableSpacing className={isPage ? style.pageActions : style.actions}>
          {/* a page has its close button at the top, and small windows have no room for another one */}
          {!isPage && (
            <BusyButton
              data-key="dialog-cancel"
              busy={busy && !runsInBackground}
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
  /**
   * While the action runs, it uses the values of the fields, so they must not change. What is typed meanwhile is inserted when
   * the action has ended.
   */
  const pressLater = (event: KeyboardEvent<HTMLElement>) => {
    const pressesButton = event.target instanceof HTMLButtonElement && [' ', 'Enter'].includes(event.key)
    if (pressesButton || event.key === 'Tab' || event.key === 'Escape') return
    stop(event)
    typeLater(event)
  }
  return (
    <form
      className={style.form}
      onSubmit={submit}
      onChange={onCorrect}
      onKeyDownCapture={busy ? pressLater : undefined}
      noValidate
    >
      {frame}
    </form>
  )
}
