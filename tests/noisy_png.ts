/** Creates a PNG without a browser. It contains noise, so that it can't be compressed. */
import { randomFillSync } from 'node:crypto'
import { crc32, deflateSync } from 'node:zlib'

const chunk = (name: string, content: Uint8Array) => {
  const body = Buffer.concat([Buffer.from(name), content])
  const length = Buffer.alloc(4)
  length.writeUInt32BE(content.length)
  const checksum = Buffer.alloc(4)
  checksum.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, checksum])
}

export const noisyPng = (width: number, height: number) => {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, 2], 8) // eight bits for each colour, without transparency
  const rows = randomFillSync(Buffer.alloc((width * 3 + 1) * height))
  // each row begins with its filter: none
  for (let y = 0; y < height; y++) rows[y * (width * 3 + 1)] = 0
  const signature = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]
  const picture = [
    Buffer.from(signature),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ]
  return new Uint8Array(Buffer.concat(picture))
}
