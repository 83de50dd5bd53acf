import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { findHomeNode, markAsGroups, usualAddress } from './node_process'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velwyn-group-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a program that is open beside a group’s node waits for it, and starts no other in its folder', async () => {
  vi.stubEnv('VELWYN_NODE_DIR', folder)
  const said = vi.spyOn(console, 'log').mockImplementation(() => {})
  markAsGroups(folder, 'https://chat.example.org')
  expect(await findHomeNode('no such program')).toBe('https://chat.example.org')
  expect(said).toHaveBeenCalledWith(expect.stringContaining('npm run node'))
  vi.unstubAllEnvs()
  said.mockRestore()
})

test('a group’s node is where its people know it, though whoever starts it again names no address', () => {
  expect(usualAddress(folder, 20_000)).toBe('http://127.0.0.1:20000')
  markAsGroups(folder, 'http://127.0.0.1:20000')
  expect(usualAddress(folder, 20_001)).toBe('http://127.0.0.1:20001')
  markAsGroups(folder, 'https://chat.example.org')
  expect(usualAddress(folder, 20_001)).toBe('https://chat.example.org')
})
