/** Runs what a control started: the control shows that it is busy, and a failure is shown where it was asked for. */
import { errorText } from '../l10n/errors'
import type { ViewState } from './view_state'

interface Busy extends ViewState {
  busy: boolean
  error: string | undefined
}

/** Answers whether it worked and the view is still there. */
export const runBusy = async (state: Busy, work: () => Promise<unknown>): Promise<boolean> => {
  if (state.busy) return false
  state.busy = true
  state.error = undefined
  let error: string | undefined
  try {
    await work()
  } catch (failure) {
    error = errorText(failure)
  }
  if (state.ended) return false
  state.busy = false
  state.error = error
  return error === undefined
}
