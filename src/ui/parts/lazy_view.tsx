/**
 * Shows a view whose code may still have to be loaded. That fails after an update, which replaces the files: then the error is
 * shown instead of the view, with a button that restarts Velwyn.
 */
import Button from '@mui/material/Button'
import { type ReactNode, Suspense } from 'react'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { Guarded } from '../../toolkit/guarded'
import { Failure } from './failure'
import style from './when_fetched.module.css'

const RestartOffer = ({ error }: { readonly error: unknown }) => (
  <div className={style.instead}>
    <Failure text={errorText(error)} />
    <Button variant="outlined" onClick={() => location.reload()}>
      {useL().updateRestartNow}
    </Button>
  </div>
)

interface LazyViewProps {
  /** Shown until the view is loaded. */
  readonly fallback?: ReactNode
  readonly children: ReactNode
}

export const LazyView = ({ fallback, children }: LazyViewProps) => (
  <Guarded instead={(error) => <RestartOffer error={error} />}>
    <Suspense fallback={fallback}>{children}</Suspense>
  </Guarded>
)
