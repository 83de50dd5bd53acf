/*
 * Fills a disk and checks what a `DeviceStore` can still do there. The steps depend on each other:
 * the reserve and the messages have to be written before `fill` is called. Without a disk from
 * `openDisk`, the test is skipped.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { diskFull } from '../../src/platform/host_operations'
import { openDisk } from '../../tests/machine'
import { DeviceStore } from '../device_store'
import { replaceFile } from './files'
import { Reserve } from './reserve'

const disk = openDisk(64)

afterAll(() => disk?.close())

test.runIf(disk)('on a full disk existing data opens, new data is refused, and deleting makes room', async () => {
  const { folder = '', fill = () => {} } = disk ?? {}
  new Reserve(folder).restore()
  const before = new DeviceStore(folder)
  const messages = Array.from({ length: 2000 }, (_, i) => ({ key: `m/${i}`, value: Buffer.alloc(10_000) }))
  await before.write(messages, [])
  before.close()
  replaceFile(join(folder, 'language'), 'de')
  fill()

  const store = new DeviceStore(folder)
  replaceFile(join(folder, 'language'), 'de')
  expect((await store.read(['m/7']))[0]).toHaveLength(10_000)
  await expect(store.write([{ key: 'n', value: Buffer.alloc(5_000_000) }], [])).rejects.toThrow(diskFull)
  expect(existsSync(join(folder, 'reserve'))).toBe(true)

  // In ASCII `0` comes directly after `/`, so the range covers the keys that start with `m/`: 2000
  // values of 10,000 bytes, about 20 MB.
  await store.write([], [{ from: 'm/', to: 'm0' }])
  expect(store.size()).toBeLessThan(100_000)
  await store.write([{ key: 'n', value: Buffer.alloc(5_000_000) }], [])
  store.close()
})
