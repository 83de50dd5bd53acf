/** Runs what a control started: the control shows that it is busy, and a failure is shown where it was asked for. */
import { errorText } from '../l10n/errors'
import type { ViewState } from './view_state'

interface Busy extends ViewState {
  busy: boolean
  error: string | undefined
}

export const runBusy = async (state: Busy, work: () => Promise<unknown>) => {
  if (state.busy) return
  state.busy = true
  state.error = undefined
  try {
    await work()
  } catch (error) {
    state.error = errorText(error)
  }
  state.busy = false
}
