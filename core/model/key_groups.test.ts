import { expect, test } from 'vitest'
import type { ReadingDevice } from './community'
import { groupsOf } from './key_groups'

test('a group never has too many devices for its key to fit into a message, and each person is in one group', () => {
  // ids with the same beginning belong to the same group: anybody can make such accounts, with hundreds of devices
  const readers = Array.from({ length: 100 }, (_, person) => `aa${String(person).padStart(2, '0')}`).flatMap((userId) =>
    Array.from({ length: 300 }, (_, device) => ({ userId, name: `${userId}.${device}` }) as ReadingDevice),
  )
  const groups = groupsOf(readers)
  expect(groups.flat()).toEqual(readers)
  expect(Math.max(...groups.map(({ length }) => length))).toBeLessThan(6000)
  const people = groups.flatMap((group) => [...new Set(group.map(({ userId }) => userId))])
  expect(people).toHaveLength(100)
})
