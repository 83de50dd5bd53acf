import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { findHomeNode, markAsGroups } from './node_process'

test('a program that is open beside a group’s node waits for it, and starts no other in its folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-group-'))
  vi.stubEnv('VELWYN_NODE_DIR', folder)
  const said = vi.spyOn(console, 'log').mockImplementation(() => {})
  markAsGroups(folder, 'https://chat.example.org')
  expect(await findHomeNode('no such program')).toBe('https://chat.example.org')
  expect(said).toHaveBeenCalledWith(expect.stringContaining('npm run node'))
  vi.unstubAllEnvs()
  said.mockRestore()
  rmSync(folder, { recursive: true })
})
