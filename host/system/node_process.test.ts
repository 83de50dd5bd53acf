/*
 * Checks how the files in a node's folder decide which address hosts use and which folder a node
 * gets. The tests write `runs_at` and `port` themselves in a fresh temporary folder, so no node
 * has to run.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { replaceFile } from './files'
import { defaultAddress, findHomeNode, groupDirectory, noteGroupAddress } from './node_process'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velwyn-group-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('while a group’s node isn’t running, the host uses its address and starts no other node in its folder', async () => {
  vi.stubEnv('VELWYN_NODE_DIR', folder)
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  noteGroupAddress(folder, 'https://chat.example.org')
  // If the noted address were ignored, Node.js would be started with this missing script, and the
  // call would reject.
  expect(await findHomeNode('no such program')).toBe('https://chat.example.org')
  expect(log).toHaveBeenCalledWith(expect.stringContaining('npm run node'))
  vi.unstubAllEnvs()
  log.mockRestore()
})

test('a group’s node keeps its public address when it is started again without one', () => {
  expect(defaultAddress(folder, 20_000)).toBe('http://127.0.0.1:20000')
  noteGroupAddress(folder, 'http://127.0.0.1:20000')
  // A noted address on this machine isn't public, so the result follows the new port.
  expect(defaultAddress(folder, 20_001)).toBe('http://127.0.0.1:20001')
  noteGroupAddress(folder, 'https://chat.example.org')
  expect(defaultAddress(folder, 20_001)).toBe('https://chat.example.org')
})

test('a node for others gets a second folder if accounts of this computer may exist, and finds it again', () => {
  // The second folder, `used-for-others`, is created beside this one, so it also lies in `folder`
  // and is removed with it.
  const used = join(folder, 'used')
  vi.stubEnv('VELWYN_NODE_DIR', used)
  const named = 'https://chat.example.org'
  // a new node gets the usual folder, and keeps it
  expect(groupDirectory(named)).toBe(used)
  replaceFile(join(used, 'port'), '20000')
  noteGroupAddress(used, named)
  expect([groupDirectory(named), groupDirectory('')]).toEqual([used, used])
  // now the node in the usual folder is one for this computer alone
  noteGroupAddress(used, 'http://127.0.0.1:20000')
  // This must be asked before the second folder exists: from then on, `groupDirectory` returns
  // that one for every address.
  expect(groupDirectory('')).toBe(used)
  const second = groupDirectory(named)
  expect(second).not.toBe(used)
  expect([groupDirectory(named), groupDirectory('')]).toEqual([second, second])
  vi.unstubAllEnvs()
})
