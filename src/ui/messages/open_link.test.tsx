/*
 * Puts invitations before other links, and expects `isInviteLink` to let just the invitations
 * through, in the same order.
 */
import { expect, test } from 'vitest'
import { appLinks } from '../../platform/app_links'
import { isInviteLink } from './open_link'

test('invitations open in the application, also short ones of known nodes', () => {
  appLinks.nodes = ['https://roses.example']
  const code = 'a'.repeat(26)
  const invitations = [
    `https://far.example/join#${code}`,
    'https://roses.example/join/tea',
    'https://Roses.example/join/tea',
  ]
  const others = [
    'https://meetings.example/join/tea',
    'https://roses.example.org/join/tea',
    'https://roses.example/join',
  ]
  expect([...invitations, ...others].filter(isInviteLink)).toEqual(invitations)
})
