/** Ids as text: 26 characters of a–z and 2–7, which hold 130 bits, either random ones or those of a digest. */

const alphabet = 'abcdefghijklmnopqrstuvwxyz234567'
const length = 26

/** Takes five bits for each character from the first 17 bytes. */
export const idFromBytes = (bytes: Uint8Array) => {
  let id = ''
  let held = 0
  let bits = 0
  for (const byte of bytes) {
    held = (held << 8) | byte
    bits += 8
    while (bits >= 5 && id.length < length) {
      bits -= 5
      id += alphabet[(held >> bits) & 31]
    }
    held &= (1 << bits) - 1
  }
  return id
}

/** The five bits that a character of an id stands for. */
export const idValue = (id: string, at: number) => Math.max(0, alphabet.indexOf(id[at] ?? ''))

export const randomId = () => idFromBytes(crypto.getRandomValues(new Uint8Array(17)))

/**
 * The ids of open channels, which aren't encrypted, begin with this. So nobody can turn an encrypted channel into an open one
 * later, not even those who run its node.
 */
const openMark = 'openchannel'
export const openChannelId = () => openMark + randomId().slice(openMark.length)
export const isOpenId = (id: string) => id.startsWith(openMark)

export const isId = (text: string) => /^[a-z2-7]{26}$/.test(text)
