/** Runs what a person asked for where no view waits for it: a failure is told in a notice. */
import { useState } from 'react'
import { errorText } from '../l10n/errors'
import { showNotice } from './launchers'

/** `failed` words the failure; without it the error speaks for itself. Answers whether it worked. */
export const attempt = async (work: () => Promise<unknown>, failed = (error: string) => error) => {
  try {
    await work()
    return true
  } catch (error) {
    showNotice(failed(errorText(error)))
    return false
  }
}

/** For a control that does one thing at a time: whether it is at it, and how it begins. */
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
