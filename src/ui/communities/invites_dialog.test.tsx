/*
 * Opens the dialog three times over a fake core and checks what its promise gives after accepting
 * one invitation, blocking one inviter and blocking everybody who asked to write. Rows and menu
 * entries are found by their `data-key`.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { showInvitesDialog } from './invites_dialog'

test('each invitation says what it is for; the dialog returns the accepted one', async () => {
  connectFakeCore({ avatar: undefined })
  draw(<main />)
  const invitation = {
    id: 7,
    inviterId: 'ada',
    inviterName: 'Ada',
    present: '',
    until: 0,
    serverReads: false,
    serverAddress: 'https://north.example:80/',
  }
  const invites = [
    { ...invitation, kind: 'community' },
    { ...invitation, id: 9, kind: 'direct' },
  ] as const
  const choice = showInvitesDialog({ invites, knownPeople: new Set() })
  await expect.element(page.getByText('Community on north.example')).toBeVisible()
  await key('invite-9').getByRole('button', { name: 'Accept' }).click()
  expect(await choice).toEqual({ accepted: 9 })

  const refusal = showInvitesDialog({ invites, knownPeople: new Set() })
  // Both rows come from Ada, so the button has to be looked up inside its row.
  await key('invite-7').getByRole('button', { name: 'More for Ada' }).click()
  await key('block').click()
  expect(await refusal).toEqual({ blocked: [invites[0]] })

  // Two direct requests are the least for which the menu offers to block all. The community
  // invitation must not be in the result.
  const requests = [invites[1], { ...invites[1], id: 10, inviterId: 'ben', inviterName: 'Ben' }]
  const flood = showInvitesDialog({ invites: [invites[0], ...requests], knownPeople: new Set() })
  await key('invite-10').getByRole('button', { name: 'More for Ben' }).click()
  await key('block-all').click()
  expect(await flood).toEqual({ blocked: requests })
})
