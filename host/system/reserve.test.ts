import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { diskFull } from '../../src/platform/host_operations'
import { DeviceStore } from '../device_store'
import { replaceFile } from './files'
import { Reserve } from './reserve'

/** A disk of its own, which only the superuser can have. */
const disk = mkdtempSync(join(tmpdir(), 'velwyn-disk-'))
const mounted = (() => {
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=64m', 'tmpfs', disk], { stdio: 'ignore' })
    return true
  } catch {
    return false
  }
})()

const fill = () => {
  for (let size = 1024 ** 2, i = 0; size >= 4096; i++) {
    try {
      writeFileSync(join(disk, `filler${i}`), Buffer.alloc(size))
    } catch {
      size /= 2
    }
  }
}

beforeAll(() => {
  if (mounted) new Reserve(disk).keep()
})

afterAll(() => {
  if (mounted) execFileSync('umount', [disk])
  rmdirSync(disk)
})

test.runIf(mounted)('on a full disk what people have opens, more is refused, and deleting makes room', async () => {
  const before = new DeviceStore(disk)
  const messages = Array.from({ length: 2000 }, (_, i) => ({ key: `m/${i}`, value: Buffer.alloc(10_000) }))
  await before.write(messages, [])
  before.close()
  replaceFile(join(disk, 'language'), 'de')
  fill()

  const store = new DeviceStore(disk)
  replaceFile(join(disk, 'language'), 'de')
  expect((await store.read(['m/7']))[0]).toHaveLength(10_000)
  await expect(store.write([{ key: 'n', value: Buffer.alloc(5_000_000) }], [])).rejects.toThrow(diskFull)
  expect(existsSync(join(disk, 'reserve'))).toBe(true)

  await store.write([], [{ from: 'm/', to: 'm0' }])
  expect(store.size()).toBeLessThan(100_000)
  await store.write([{ key: 'n', value: Buffer.alloc(5_000_000) }], [])
  store.close()
})
