import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { replaceFile } from './files'
import { findHomeNode, groupDirectory, markAsGroups, usualAddress } from './node_process'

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

test('a node for others leaves alone whoever began on this computer, and is found again', () => {
  const used = join(folder, 'used')
  vi.stubEnv('VELWYN_NODE_DIR', used)
  const named = 'https://chat.example.org'
  // a new node gets the usual folder, and keeps it
  expect(groupDirectory(named)).toBe(used)
  replaceFile(join(used, 'port'), '20000')
  markAsGroups(used, named)
  expect([groupDirectory(named), groupDirectory('')]).toEqual([used, used])
  // now the node in the usual folder is one for this computer alone
  markAsGroups(used, 'http://127.0.0.1:20000')
  expect(groupDirectory('')).toBe(used)
  const beside = groupDirectory(named)
  expect(beside).not.toBe(used)
  expect([groupDirectory(named), groupDirectory('')]).toEqual([beside, beside])
  vi.unstubAllEnvs()
})
