/** Runs a change that the person asked for: its outcome is told, and the screen follows the core. */
import { attempt } from '../../toolkit/attempt'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from './home_screen_state'

/** `change` may answer what to say; `failed` words a failure. */
export const runChange = async (
  home: HomeScreenState,
  change: () => Promise<string | undefined>,
  failed: (error: string) => string,
) => {
  await attempt(async () => {
    const notice = await change()
    if (notice !== undefined) showNotice(notice)
  }, failed)
  if (!home.ended) await home.data.reload()
}
