/**
 * How long a sound plays, added up from its own bytes. What a file says of its length counts for nothing: a small one can
 * hold hours. Only Ogg Opus and WAV are known; for anything else, and for what is odd, there is no answer.
 */

const latin1 = new TextDecoder('latin1')

/** People play them to a whole voice channel. */
export const longestSoundMs = 5000

const samplesAMs = 48
const longestPacket = 120 * samplesAMs
const longPieces = [10, 20, 40, 60]
const shortPieces = [2.5, 5, 10, 20]

/** A packet of Opus begins with how long its pieces are and how many it has. */
const samplesIn = (data: DataView, packet: number) => {
  const first = data.getUint8(packet)
  const mode = first >> 3
  const pieceMs = (mode < 12 ? longPieces[mode % 4] : mode < 16 ? longPieces[mode % 2] : shortPieces[mode % 4]) ?? 0
  const pieces = [1, 2, 2][first % 4] ?? data.getUint8(packet + 1) % 64
  return pieceMs * samplesAMs * pieces
}

/** Anything beside or after its one stream would be played too, as would pages that lie within others. */
const oggOpusLength = (letters: string, data: DataView) => {
  let [samples, packets, pages, named] = [0, 0, 0, 0]
  let isWhole = true
  for (let at = 0; at < letters.length; pages++) {
    const flags = data.getUint8(at + 5)
    const [goesOn, begins] = [flags % 2 === 1, (flags & 2) !== 0]
    if (!letters.startsWith('OggS', at) || begins !== (pages === 0) || goesOn === isWhole) return undefined
    named = Number(data.getBigInt64(at + 6, true))
    const parts = new Uint8Array(data.buffer, data.byteOffset + at + 27, data.getUint8(at + 26))
    at += 27 + parts.length
    for (const length of parts) {
      // the first two packets tell about the sound
      if (isWhole && ++packets > 2 && length > 0) samples += samplesIn(data, at)
      isWhole = length < 255
      at += length
    }
  }
  const head = 27 + data.getUint8(26)
  if (!letters.startsWith('OpusHead', head) || letters.split('OggS').length - 1 !== pages) return undefined
  // the file says how much of the last packet counts
  const isCut = named < samples && named > samples - longestPacket
  return Math.max(0, (isCut ? named : samples) - data.getUint16(head + 10, true)) / samplesAMs
}

const wavLength = (letters: string, data: DataView) => {
  let bytesASecond = 0
  for (let at = 12; at + 8 <= letters.length; ) {
    const name = letters.slice(at, at + 4)
    const size = data.getUint32(at + 4, true)
    if (name === 'fmt ') {
      const isExtended = data.getUint16(at + 8, true) === 0xfffe
      const format = data.getUint16(at + (isExtended ? 32 : 8), true)
      // samples as they are, whole numbers or fractions
      if (bytesASecond > 0 || (format !== 1 && format !== 3)) return undefined
      const bits = (isExtended && data.getUint16(at + 26, true)) || data.getUint16(at + 22, true)
      bytesASecond = data.getUint32(at + 12, true) * data.getUint16(at + 10, true) * Math.ceil(bits / 8)
    }
    if (name === 'data') {
      const rest = letters.length - at - 8
      const length = size === 0 ? rest : Math.min(size, rest)
      // more of it would be played too
      const isAll = !letters.includes('data', at + 8 + length)
      return isAll && bytesASecond > 0 ? (length / bytesASecond) * 1000 : undefined
    }
    at += 8 + size + (size % 2)
  }
  return undefined
}

export const soundLengthMs = (bytes: Uint8Array): number | undefined => {
  const letters = latin1.decode(bytes)
  const data = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  try {
    if (letters.startsWith('OggS')) return oggOpusLength(letters, data)
    if (letters.startsWith('RIFF') && letters.startsWith('WAVE', 8)) return wavLength(letters, data)
  } catch {
    // the file ends where it should go on
  }
  return undefined
}
