/**
 * Runs the tests of secrecy and channel keys once more for large channels, where keys are sealed to groups instead of devices.
 */
import { expect, test, vi } from 'vitest'

// with two devices a channel counts as large, in this process and in the node's
vi.hoisted(() => {
  process.env.VELWYN_DIRECT_KEYS = '1'
})

/**
 * The tests look for a key in the rows of each account, but that of a large channel is stored once for the whole community. So
 * this adds it to all accounts that have a key of one of its groups.
 */
vi.mock('better-sqlite3', async (importOriginal) => {
  const { default: Database } = await importOriginal<{ default: typeof import('better-sqlite3') }>()
  const { decode } = await import('../src/core_bridge/wire')
  const { groupedKey } = await import('./model/rows')
  return {
    default: class extends Database {
      constructor(...settings: ConstructorParameters<typeof Database>) {
        super(...settings)
        // the file that shows whether a node is running contains no rows
        if (!settings[1]?.readonly || this.name.endsWith('lock')) return
        this.exec('CREATE TEMP TABLE held AS SELECT * FROM main.rows WHERE kind = 7')
        const holders = this.prepare<[string]>('SELECT scope FROM main.rows WHERE kind = 7 AND id = ?').pluck()
        const hold = this.prepare('INSERT INTO held (scope, kind, id) VALUES (?, 7, ?)')
        const keys = this.prepare<[], { id: string; value: Buffer }>(
          `SELECT id, value FROM main.rows WHERE kind = ${groupedKey.number}`,
        )
        for (const { id, value } of keys.all()) {
          for (const { holder } of decode(groupedKey.codec, value).boxes) {
            for (const scope of holders.all(holder)) hold.run(scope, id)
          }
        }
        this.exec('CREATE TEMP VIEW rows AS SELECT * FROM main.rows WHERE kind <> 7 UNION ALL SELECT * FROM held')
      }
    },
  }
})

await import('./secrecy.test')
await import('./channel_keys.test')

test('groups are in use', async () => {
  const { isLarge } = await import('./model/key_groups')
  expect(isLarge(new Array(2))).toBe(true)
})
