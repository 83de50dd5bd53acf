/*
 * Draws the first screen with a fake core and mocked actions, then checks which server and texts
 * reach `create`, `restore` or `link`. The path runs from the fields through
 * `OnboardingState.submit`, which puts the server in its normal form first and calls an action
 * only if the entries pass its checks. Node latencies arrive asynchronously, so several tests
 * first wait until the suggested node is in the field.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw, field, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { setStartData } from '../../platform/start_data'
import { Onboarding } from './onboarding'

const home = 'https://home.velwyn.example'
const nearby = 'https://north.velwyn.example'

/**
 * The built-in server equals the `server` prop, which is the condition for asking for latencies at
 * all. Of the three nodes, the one without a latency is dropped, and the first of the rest (12 ms,
 * before 40 ms) is suggested. The state doesn't sort, so the order of this list matters.
 */
const onboard = ({ busy = false, error = undefined as string | undefined } = {}) => {
  const actions = { create: vi.fn(), restore: vi.fn(), link: vi.fn(), cancelLink: vi.fn() }
  setStartData({ builtInHomeServer: home })
  const fake = connectFakeCore({
    appVersion: '1.2.3',
    nodeLatencies: [
      { address: 'https://far.velwyn.example' },
      { address: nearby, latencyMs: 12 },
      { address: home, latencyMs: 40 },
    ],
    checkNode: ({ serverAddress }) => {
      if (!serverAddress.includes('.')) throw new CoreError(`not a node address: ${serverAddress}`)
      return serverAddress.startsWith('https://') ? serverAddress : `https://${serverAddress}`
    },
  })
  draw(<Onboarding server={home} busy={busy} error={error} accountDeleted={false} {...actions} />)
  return { fake, ...actions }
}

const name = () => page.getByLabelText('Display name')
const server = () => page.getByLabelText('Home node')

test('a new account goes to the nearest node, under the trimmed name', async () => {
  const { create } = onboard()
  // Until the latencies are in, the field holds `home`, and Enter would create the account there.
  await expect.element(server()).toHaveValue(nearby)
  await name().fill('  Ada ')
  await userEvent.keyboard('{Enter}')
  expect(create).toHaveBeenCalledWith(nearby, 'Ada', '')
})

test('a blank name and an invalid address are refused, with an error at their field', async () => {
  const { create } = onboard()
  await expect.element(server()).toHaveValue(nearby)
  await name().fill('   ')
  await key('onboarding-go').click()
  await expect.element(page.getByText('Pick a name.')).toBeVisible()
  await name().fill('Ada')
  // The address field sits in a closed `details` element, so its summary has to be clicked before
  // the field can be filled.
  await page.getByText('Home node:').click()
  await server().fill('nowhere')
  await key('onboarding-go').click()
  await expect.element(page.getByText('Not a node address: nowhere')).toBeVisible()
  await expect.element(server()).toHaveValue('nowhere')
  expect(create).not.toHaveBeenCalled()
})

test('the suggested node is only for new accounts; a typed one stays', async () => {
  const { restore } = onboard()
  await expect.element(server()).toHaveValue(nearby)
  const modes = key('onboarding-switch')
  await modes.click()
  await expect.element(server()).toHaveValue(home)
  await modes.click()
  await expect.element(server()).toHaveValue(nearby)
  await page.getByText('Home node:').click()
  await server().fill('chat.example.org')
  await modes.click()
  await expect.element(server()).toHaveValue('https://chat.example.org')
  await key('with-words').click()
  await field('recovery-words').fill(' one two\n')
  await key('onboarding-go').click()
  // The words are passed on exactly as typed, unlike the name, the invite and the code, which
  // `submit` trims.
  expect(restore).toHaveBeenCalledWith('https://chat.example.org', ' one two\n')
})

test('with an invite link, a new account uses the node of the inviting community', async () => {
  const { create } = onboard()
  await expect.element(server()).toHaveValue(nearby)
  await name().fill('Ada')
  await field('onboarding-invite').fill('chat.example.org')
  await key('onboarding-go').click()
  await expect.element(page.getByText("That isn't a Velwyn invite link.")).toBeVisible()
  expect(create).not.toHaveBeenCalled()
  const invite = 'chat.example.org/join#abcdefghij'
  // The part before `/join#` becomes the home node as soon as the link is typed. The leading space
  // does no harm, since the link is trimmed before it is matched and again before it is passed on.
  await field('onboarding-invite').fill(` ${invite}`)
  await expect.element(page.getByText('Home node: chat.example.org')).toBeVisible()
  await userEvent.keyboard('{Enter}')
  expect(create).toHaveBeenCalledWith('https://chat.example.org', 'Ada', invite)
})

test('a code from another device needs the home server, which the person has to name', async () => {
  const { link } = onboard()
  await expect.element(server()).not.toBeVisible()
  await key('onboarding-switch').click()
  await key('with-code').click()
  await expect.element(server()).toBeVisible()
  await field('link-code').fill(' r3vd-8nwc-j6lz ')
  await userEvent.keyboard('{Enter}')
  // The result is `home` whether the latencies arrive before or after the switch: `switchMode`
  // takes the suggestion back, and `loadNodes` fills none in for an existing account.
  expect(link).toHaveBeenCalledWith(home, 'r3vd-8nwc-j6lz')
})

test('while an account is created the buttons are disabled; a failure is shown', async () => {
  onboard({ busy: true, error: 'No answer.' })
  await expect.element(key('onboarding-go')).toBeDisabled()
  await expect.element(key('onboarding-go')).toHaveTextContent('Creating…')
  await expect.element(key('onboarding-switch')).toBeDisabled()
  await expect.element(page.getByRole('alert')).toHaveTextContent('No answer.')
})
