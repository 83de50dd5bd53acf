/**
 * Computes how long a sound really plays. The length in a file's header isn't trusted, because a small file can play for hours.
 * Only Ogg Opus and WAV are supported; for other and for malformed files the result is undefined.
 */

const latin1 = new TextDecoder('latin1')

/** The longest sound for a soundboard, which everybody in a voice channel hears. */
export const longestSoundMs = 5000

const samplesAMs = 48
const longestPacket = 120 * samplesAMs

/** Opus has 32 modes: 12 for speech, 4 for both, and 16 for music. Each says how long a frame is. */
const frameMsOf = (mode: number) => {
  if (mode < 12) return [10, 20, 40, 60][mode % 4]
  if (mode < 16) return [10, 20][mode % 2]
  return [2.5, 5, 10, 20][mode % 4]
}

/** The first bytes of an Opus packet say how long its frames are, and how many it has. */
const samplesIn = (data: DataView, packet: number) => {
  const first = data.getUint8(packet)
  const frameMs = frameMsOf(first >> 3) ?? 0
  const frames = [1, 2, 2][first % 4] ?? data.getUint8(packet + 1) % 64
  return frameMs * samplesAMs * frames
}

/**
 * Returns undefined if the file has anything but one stream, or pages within other pages, because players would play those too.
 */
const oggOpusLength = (letters: string, data: DataView) => {
  let [samples, packets, pages, lastPosition] = [0, 0, 0, 0]
  let isPacketOpen = false
  for (let at = 0; at < letters.length; pages++) {
    const flags = data.getUint8(at + 5)
    const [continuesPacket, beginsStream] = [flags % 2 === 1, (flags & 2) !== 0]
    if (!letters.startsWith('OggS', at) || beginsStream !== (pages === 0) || continuesPacket !== isPacketOpen)
      return undefined
    // the header says at which sample of the sound the page ends
    lastPosition = Number(data.getBigInt64(at + 6, true))
    const parts = new Uint8Array(data.buffer, data.byteOffset + at + 27, data.getUint8(at + 26))
    at += 27 + parts.length
    for (const length of parts) {
      // the first two packets are headers
      if (!isPacketOpen && ++packets > 2 && length > 0) samples += samplesIn(data, at)
      isPacketOpen = length === 255 // a packet goes on after a part of 255 bytes
      at += length
    }
  }
  const head = 27 + data.getUint8(26)
  if (!letters.startsWith('OpusHead', head) || letters.split('OggS').length - 1 !== pages) return undefined
  // the sound may end within the last packet, and then the position in the header counts
  const isCut = lastPosition < samples && lastPosition > samples - longestPacket
  const skippedByPlayers = data.getUint16(head + 10, true)
  return Math.max(0, (isCut ? lastPosition : samples) - skippedByPlayers) / samplesAMs
}

const wavLength = (letters: string, data: DataView) => {
  let bytesASecond = 0
  for (let at = 12; at + 8 <= letters.length; ) {
    const name = letters.slice(at, at + 4)
    const size = data.getUint32(at + 4, true)
    if (name === 'fmt ') {
      const isExtended = data.getUint16(at + 8, true) === 0xfffe
      const format = data.getUint16(at + (isExtended ? 32 : 8), true)
      // only uncompressed samples, as integers or floating-point numbers
      if (bytesASecond > 0 || (format !== 1 && format !== 3)) return undefined
      const bits = (isExtended && data.getUint16(at + 26, true)) || data.getUint16(at + 22, true)
      const [channels, samplesASecond] = [data.getUint16(at + 10, true), data.getUint32(at + 12, true)]
      bytesASecond = samplesASecond * channels * Math.ceil(bits / 8)
    }
    if (name === 'data') {
      const rest = letters.length - at - 8
      const length = size === 0 ? rest : Math.min(size, rest)
      // a second block of data would be played too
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
    // the file is cut off
  }
  return undefined
}
