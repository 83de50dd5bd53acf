import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DeviceStore } from './device_store'
import type { Keychain } from './keychain'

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

/** A keychain that only answers while `open` is true. */
class TestKeychain {
  readonly secrets = new Map<string, Uint8Array>()
  open = true

  readonly ask: Keychain = async (request) => {
    if (!this.open) return undefined
    if (request.does === 'keep') this.secrets.set(request.name, request.secret)
    if (request.does === 'forget') this.secrets.delete(request.name)
    return this.secrets.get(request.name)
  }
}

const reopen = (keychain?: Keychain) => {
  store.close()
  store = new DeviceStore(folder, keychain)
}

const fileContents = () => readdirSync(folder).map((file) => readFileSync(join(folder, file)).toString('latin1'))

test('values come back in the order of their keys, and no file holds any of them', async () => {
  await store.write(
    [put('m/2', 'second secret'), put('m/1', 'first secret'), put('m/3', 'third secret'), put('n', 'other')],
    [],
  )
  reopen()
  // "0" is the character after "/", so this range has all keys that begin with "m/"
  const found = await store.range({ from: 'm/', to: 'm0', limit: 2, backwards: true })
  expect(found.map(({ key, value }) => [key, text(value)])).toEqual([
    ['m/3', 'third secret'],
    ['m/2', 'second secret'],
  ])
  expect(fileContents().join()).not.toContain('secret')
})

test('a write that fails in the middle changes nothing', async () => {
  await store.write([put('a', 'before')], [])
  const broken = [put('a', 'after'), { key: null as unknown as string, value: bytes('x') }]
  await expect(store.write(broken, [{ from: 'a', to: 'b' }])).rejects.toThrow()
  expect((await store.read(['a'])).map(text)).toEqual(['before'])
})

test('a lost or damaged key locks the store; only the right secret opens it again', async () => {
  const secret = new Uint8Array(32).fill(1)
  await store.write([put('account', 'Ada')], [])
  await store.key.saveLockedCopy(secret)
  for (const damage of [
    () => rmSync(join(folder, 'device.key')),
    () => writeFileSync(join(folder, 'device.key'), 'half'),
  ]) {
    damage()
    reopen()
    expect(store.hasAccount).toBe(true)
    await expect(store.read(['account'])).rejects.toThrow('KEY_UNAVAILABLE')
    await expect(store.write([put('account', 'Eve')], [])).rejects.toThrow('KEY_UNAVAILABLE')
    const wrong = store.key.unlock(new Uint8Array(32))
    await expect(wrong).rejects.toThrow("These words don't unlock the account on this computer.")
    await store.key.unlock(secret)
    expect((await store.read(['account'])).map(text)).toEqual(['Ada'])
  }
})

test('the keychain gets the key as soon as there is one; a copy of the folder then opens only with the recovery words', async () => {
  const secret = new Uint8Array(32).fill(1)
  const keychain = new TestKeychain()
  await store.write([put('account', 'Ada')], [])
  await store.key.saveLockedCopy(secret)
  expect(await store.key.storage()).toBe('file')

  reopen(keychain.ask)
  await store.read(['account'])
  await expect.poll(() => store.key.storage()).toBe('keychain')
  const [key = bytes('none')] = keychain.secrets.values()
  for (const content of fileContents()) expect(content).not.toContain(Buffer.from(key).toString('latin1'))

  keychain.open = false
  reopen(keychain.ask)
  await expect(store.read(['account'])).rejects.toThrow('KEY_UNAVAILABLE')
  keychain.open = true
  expect((await store.read(['account'])).map(text)).toEqual(['Ada'])

  reopen()
  await expect(store.read(['account'])).rejects.toThrow('KEY_UNAVAILABLE')
  await store.key.unlock(secret)
  expect((await store.read(['account'])).map(text)).toEqual(['Ada'])

  reopen(keychain.ask)
  await expect.poll(() => store.key.storage()).toBe('keychain')
  store.erase()
  expect(keychain.secrets.size).toBe(0)
})

test('an open prompt of the keychain doesn’t delay a new account, and can be answered later', async () => {
  let answer = () => {}
  const answered = new Promise<void>((resolve) => {
    answer = resolve
  })
  const keychain = new TestKeychain()
  reopen(async (request) => {
    await answered
    return keychain.ask(request)
  })
  await store.write([put('account', 'Ada')], [])
  expect(await store.key.storage()).toBe('file')
  answer()
  await expect.poll(() => store.key.storage()).toBe('keychain')
  expect((await store.read(['account'])).map(text)).toEqual(['Ada'])
})

test('the former content of the account’s entry is erased from all files', async () => {
  const sealed = () => {
    const database = new Database(join(folder, 'store.db'), { readonly: true })
    const value = database.prepare("SELECT value FROM entries WHERE key = 'account'").pluck().get() as Buffer
    database.close()
    return value.toString('latin1')
  }
  await store.write([put('account', 'words'.repeat(1000))], [])
  store.close()
  const before = sealed()
  store = new DeviceStore(folder)
  expect(fileContents().join()).toContain(before.slice(0, 50))
  await store.write([put('account', 'sealed')], [])
  expect(fileContents().filter((content) => content.includes(before.slice(0, 50)))).toEqual([])
})

test('data of an older format is moved to another folder, and the start prints which', async () => {
  await store.write([put('account', 'Anna')], [])
  store.close()
  const database = new Database(join(folder, 'store.db'))
  database.pragma('user_version = 1')
  database.close()
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  store = new DeviceStore(folder)
  expect(store.hasAccount).toBe(false)
  expect(store.setAsideIn).toBe(join(folder, 'earlier'))
  expect(log).toHaveBeenCalledWith(expect.stringContaining(join(folder, 'earlier')))
  const earlier = new Database(join(folder, 'earlier/store.db'), { readonly: true })
  expect(earlier.prepare('SELECT key FROM entries').pluck().all()).toEqual(['account'])
  earlier.close()
})
