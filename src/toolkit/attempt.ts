/**
 * Runs something that a person has asked for, and shows a notice if it fails. If it takes a while, a line at the top of the
 * window shows that it still runs. For actions without a dialog or view that could show both.
 */
import { useState } from 'react'
import { errorText } from '../l10n/errors'
import { showNotice } from './launchers'
import { underWay } from './under_way'

/**
 * `failureText` makes the notice's text from the error; without it the error itself is shown. Resolves with whether the work
 * succeeded.
 */
export const attempt = async (work: () => Promise<unknown>, failureText = (error: string) => error) => {
  try {
    await underWay.during(work)
    return true
  } catch (error) {
    showNotice(failureText(errorText(error)))
    return false
  }
}

/** For a button that must not start its work twice: `busy` is true while the work runs. */
export const useAttempt = () => {
  const [busy, setBusy] = useState(false)
  const run = async (...what: Parameters<typeof attempt>) => {
    if (busy) return
    setBusy(true)
    await attempt(...what)
    setBusy(false)
  }
  return { busy, run }
}
