/**
 * A view whose part of the page may still have to come. Where it can't, as after an update, that is said in its place, and
 * all around it stays.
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

interface LaterProps {
  /** Stands there until it has come. */
  readonly fallback?: ReactNode
  readonly children: ReactNode
}

export const Later = ({ fallback, children }: LaterProps) => (
  <Guarded instead={(error) => <Failed error={error} />}>
    <Suspense fallback={fallback}>{children}</Suspense>
  </Guarded>
)
