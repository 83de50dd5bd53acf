import { expect, test } from 'vitest'
import { heldBytes } from '../../tests/held_bytes'
import { Shares } from './shares'
import { Uploads } from './upload'

test('unfinished uploads of one account don’t keep others from uploading', () => {
  const uploads = new Uploads(new Shares({ whole: 100 }))
  const begin = (accountId: string, device: number, size: number) => {
    const who = { from: 'school', accountId, deviceId: `${accountId} ${device}` }
    const place = { communityId: 'garden', channelId: 'general', belongsTo: '' }
    return uploads.begin(who, { id: `file ${device}`, accountId, size, storedAt: 0, ...place })
  }
  const anna = begin('anna', 1, 30)
  anna.add(new Uint8Array(10))
  for (let device = 0; device < 50; device++) begin('eve', device, 20).add(new Uint8Array(19))
  expect(anna.add(new Uint8Array(20))).toHaveLength(30)
  expect(() => begin('eve', 99, 200).add(new Uint8Array(101))).toThrow('too many files at once')
})

test('a file that comes byte by byte takes no more memory than others', () => {
  const who = { from: 'school', accountId: 'eve', deviceId: 'phone' }
  const place = { communityId: 'garden', channelId: 'general', belongsTo: '' }
  const size = 50_000
  const upload = new Uploads(new Shares({ whole: size })).begin(who, {
    id: 'file',
    accountId: 'eve',
    size,
    storedAt: 0,
    ...place,
  })
  const before = heldBytes()
  for (let i = 1; i < size; i++) upload.add(Uint8Array.of(i))
  expect(heldBytes() - before).toBeLessThan(1_000_000)
  expect(upload.add(Uint8Array.of(size))).toEqual(Buffer.from(Uint8Array.from({ length: size }, (_, i) => i + 1)))
})
