/*
 * Follows the reminder for managers from raid mode being on until it is turned off in the
 * protection dialog, after which the strip has to disappear.
 */
import { expect, test } from 'vitest'
import { garden, startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'

test('managers are reminded as long as nobody can join', async () => {
  // Shared by the two answers below: saving replaces it, and the next request for the protection
  // gets the new value.
  let protection = make(core.ProtectionView, { raid: true })
  startHome({
    communities: [{ ...garden, canManage: true }],
    answers: {
      joinSurge: undefined,
      protection: () => protection,
      filters: make(core.FiltersView, {}),
      setProtection: (asked) => {
        protection = asked.protection
      },
    },
  })
  await expect.element(key('nobody-joins')).toHaveTextContent('Raid mode: No one can join')
  await key('nobody-joins-change').click()
  await key('raid-mode').click()
  await key('protect-save').click()
  await expect.element(key('nobody-joins')).not.toBeInTheDocument()
})
