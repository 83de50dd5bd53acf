/** The twelve words from which an account's keys are made. */
import { entropyToMnemonic, mnemonicToEntropy } from '@scure/bip39'
import { wordlist } from '@scure/bip39/wordlists/english.js'
import { CoreError } from '../../src/core_bridge/native_core'
import { type Bytes, derive, joined, randomBytes, Signer } from '../model/keys'

export const entropyLength = 16
export const newEntropy = () => randomBytes(entropyLength)

export const wordsOf = (entropy: Uint8Array): readonly string[] => entropyToMnemonic(entropy, wordlist).split(' ')

export const entropyOf = (typed: string): Bytes => {
  const words = typed
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean)
  if (words.length !== 12) throw new CoreError(`enter all 12 recovery words (${words.length} given)`)
  try {
    return joined(mnemonicToEntropy(words.join(' '), wordlist))
  } catch {
    const unknown = words.find((word) => !wordlist.includes(word))
    throw new CoreError(`these recovery words are not valid: ${unknown ?? words.join(' ')}`)
  }
}

/** Signs the account's profile. */
export const accountSigner = async (entropy: Bytes) => Signer.from(await derive(entropy, 'velwyn account'))

/** Opens the locked copy of the store's key. */
export const lockedCopySecret = (entropy: Bytes) => derive(entropy, 'velwyn device key copy')
