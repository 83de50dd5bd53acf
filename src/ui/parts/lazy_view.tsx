/**
 * Shows a view whose code may still have to be loaded. If that fails, as after an update, the error is shown in its place, and
 * everything around it stays.
 */
import Button from '@mui/material/Button'
import { type ReactNode, Suspense } from 'react'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { Guarded } from '../../toolkit/guarded'
import { Failure } from './failure'
import style from './when_fetched.module.css'

const Failed = ({ error }: { readonly error: unknown }) => (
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
  <Guarded instead={(error) => <Failed error={error} />}>
    <Suspense fallback={fallback}>{children}</Suspense>
  </Guarded>
)
