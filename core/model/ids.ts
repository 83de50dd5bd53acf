/** Ids as text: 26 characters of a–z and 2–7, which hold 130 bits, either random ones or those of a digest. */

const alphabet = 'abcdefghijklmnopqrstuvwxyz234567'
const length = 26

/** Makes a character of every five bits, until the id has its length. That needs 17 bytes. */
export const idFromBytes = (bytes: Uint8Array) => {
  let id = ''
  let unused = 0
  let unusedBits = 0
  for (const byte of bytes) {
    unused = (unused << 8) | byte
    unusedBits += 8
    while (unusedBits >= 5 && id.length < length) {
      unusedBits -= 5
      id += alphabet[(unused >> unusedBits) & 31]
    }
    unused &= (1 << unusedBits) - 1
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
export const newOpenChannelId = () => openMark + randomId().slice(openMark.length)
export const isOpenId = (id: string) => id.startsWith(openMark)

export const isId = (text: string) => /^[a-z2-7]{26}$/.test(text)
