/*
 * Launches a real browser twice on one profile and checks that the page behind a local address
 * holds its permissions both times. Each round starts a server, writes the grants, then reaches
 * the server through the redirecting start page.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { findBrowser } from './browser'
import { grantPermissions, writeStartPage } from './window_profile'

test('the window has all permissions that it needs at every start, though its address changes', async () => {
  // Playwright works only if developer tools are allowed
  vi.stubEnv('VELWYN_LOG', 'calls')
  // Shared by both rounds, so the second one has to merge its grants into preferences that the
  // browser has already written.
  const profile = mkdtempSync(join(tmpdir(), 'velwyn-profile-'))
  for (let start = 0; start < 2; start++) {
    const server = createServer((_request, response) => response.end()).listen(0, '127.0.0.1')
    await once(server, 'listening')
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
    // Has to come before the launch, because the browser reads its preferences when it starts.
    grantPermissions(profile, address)
    // the headless mode of the full browser: the separate headless program has no permissions
    const context = await chromium.launchPersistentContext(profile, {
      executablePath: findBrowser(),
      headless: false,
      args: ['--headless=new', '--no-sandbox'],
    })
    const page = await context.newPage()
    await page.goto(writeStartPage(profile, address))
    // Permissions belong to an origin, so the queries must wait until the redirect has left the
    // start file.
    await page.waitForURL(address)
    for (const name of ['notifications', 'microphone', 'camera', 'idle-detection']) {
      const state = page.evaluate(
        async (name) => (await navigator.permissions.query({ name })).state,
        name as PermissionName,
      )
      expect(await state, name).toBe('granted')
    }
    await context.close()
    server.close()
  }
  rmSync(profile, { recursive: true, force: true })
})
