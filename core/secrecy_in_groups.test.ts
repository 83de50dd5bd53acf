/** Secrecy in large channels: everything that holds where a key is sealed to each device holds where it is sealed to groups. */
import { expect, test, vi } from 'vitest'

// from two devices on a channel is a large one, in this process and in the node's
vi.hoisted(() => {
  process.env.VELWYN_DIRECT_KEYS = '1'
})

/** A key of a large channel lies with the community: whoever has a key of its groups has it. */
vi.mock('better-sqlite3', async (importOriginal) => {
  const { default: Database } = await importOriginal<{ default: typeof import('better-sqlite3') }>()
  const { decode } = await import('../src/core_bridge/wire')
  const { groupedKey } = await import('./model/rows')
  return {
    default: class extends Database {
      constructor(...settings: ConstructorParameters<typeof Database>) {
        super(...settings)
        // what says whether a node runs has no rows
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
