/** Draws what a view has fetched. Until then it shows a progress circle, or the error with a button to try again. */
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import { observer } from 'mobx-react-lite'
import type { ReactElement } from 'react'
import { useL } from '../../l10n/use_l'
import type { Fetched } from '../../toolkit/fetched'
import style from './when_fetched.module.css'

interface WhenFetchedProps<T> {
  readonly fetched: Fetched<T>
  /** Shown if the list is empty. */
  readonly empty?: string
  readonly children: (value: T) => ReactElement
}

const isEmpty = (value: unknown) => Array.isArray(value) && value.length === 0

export const WhenFetched = observer(<T,>({ fetched, empty, children }: WhenFetchedProps<T>) => {
  const l = useL()
  const { value, waiting, error } = fetched
  if (error !== undefined) {
    return (
      <div className={style.instead}>
        <p role="alert" className={style.error}>
          {error}
        </p>
        <Button data-key="try-again" variant="outlined" onClick={() => fetched.load()}>
          {l.actionTryAgain}
        </Button>
      </div>
    )
  }
  // an empty list isn't shown while another answer is on its way, as when the person searches again
  if (value === undefined || (waiting && isEmpty(value))) {
    return <CircularProgress aria-label={l.actionLoading} className={style.waiting} />
  }
  if (empty !== undefined && isEmpty(value)) {
    return (
      <p role="status" className={style.instead}>
        {empty}
      </p>
    )
  }
  return children(value)
})
