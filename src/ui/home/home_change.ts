/** Runs a change that the person asked for: its outcome is told, and the screen follows the core. */
import { errorText } from '../../l10n/errors'
import type { HomeScreenState } from './home_screen_state'

/** `change` may answer what to say; `failed` words a failure. Answers whether it worked. */
export const runChange = async (
  home: HomeScreenState,
  change: () => Promise<string | undefined>,
  failed: (error: string) => string,
) => {
  let notice: string | undefined
  let worked = true
  try {
    notice = await change()
  } catch (error) {
    worked = false
    notice = failed(errorText(error))
  }
  if (home.ended) return false
  if (notice !== undefined) home.say(notice)
  await home.data.reload()
  return worked
}
