import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DeviceStore } from './device_store'

let folder: string
let store: DeviceStore

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velwyn-store-'))
  store = new DeviceStore(folder)
})

afterEach(() => {
  store.close()
  rmSync(folder, { recursive: true, force: true })
})

const bytes = (text: string) => new TextEncoder().encode(text)
const text = (value: Uint8Array | undefined) => value && new TextDecoder().decode(value)
const put = (key: string, value: string) => ({ key, value: bytes(value) })

const reopen = () => {
  store.close()
  store = new DeviceStore(folder)
}

test('values come back in the order of their keys, and the file holds none of them', () => {
  store.write(
    [put('m/2', 'second secret'), put('m/1', 'first secret'), put('m/3', 'third secret'), put('n', 'other')],
    [],
  )
  reopen()
  const found = store.range({ from: 'm/', to: 'm0', limit: 2, backwards: true })
  expect(found.map(({ key, value }) => [key, text(value)])).toEqual([
    ['m/3', 'third secret'],
    ['m/2', 'second secret'],
  ])
  for (const file of ['store.db', 'store.db-wal'])
    expect(readFileSync(join(folder, file), 'latin1')).not.toContain('secret')
})

test('a write that fails in the middle changes nothing', () => {
  store.write([put('a', 'before')], [])
  const broken = [put('a', 'after'), { key: null as unknown as string, value: bytes('x') }]
  expect(() => store.write(broken, [{ from: 'a', to: 'b' }])).toThrow()
  expect(store.read(['a']).map(text)).toEqual(['before'])
})

test('a lost or damaged key locks the store; only the right secret opens it again', () => {
  const secret = new Uint8Array(32).fill(1)
  store.write([put('account', 'Ada')], [])
  store.keepLockedCopy(secret)
  for (const damage of [
    () => rmSync(join(folder, 'device.key')),
    () => writeFileSync(join(folder, 'device.key'), 'half'),
  ]) {
    damage()
    reopen()
    expect(store.hasAccount).toBe(true)
    expect(() => store.read(['account'])).toThrow('KEY_UNAVAILABLE')
    expect(() => store.write([put('account', 'Eve')], [])).toThrow('KEY_UNAVAILABLE')
    expect(() => store.unlock(new Uint8Array(32))).toThrow("These words don't unlock the account on this computer.")
    store.unlock(secret)
    expect(store.read(['account']).map(text)).toEqual(['Ada'])
  }
})
