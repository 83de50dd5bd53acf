/** How long a sound lasts, read from its own bytes. Only Ogg Opus and WAV are known; for anything else there is no answer. */

const latin1 = new TextDecoder('latin1')

/** The last page counts the samples, at 48 kHz, from some before the beginning on. */
const oggOpusLength = (letters: string, data: DataView) => {
  const head = letters.slice(0, 300).indexOf('OpusHead')
  if (head < 0) return undefined
  return (Number(data.getBigUint64(letters.lastIndexOf('OggS') + 6, true)) - data.getUint16(head + 10, true)) / 48
}

const wavLength = (letters: string, data: DataView) => {
  let bytesASecond = 0
  for (let at = 12; at + 8 <= letters.length; ) {
    const name = letters.slice(at, at + 4)
    const size = data.getUint32(at + 4, true)
    if (name === 'fmt ') bytesASecond = data.getUint32(at + 16, true)
    if (name === 'data' && bytesASecond > 0) {
      return (Math.min(size, letters.length - at - 8) / bytesASecond) * 1000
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
