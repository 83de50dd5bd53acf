/**
 * The credential with which an external bot's program signs in: a text that the bot's owner copies once. The node never has the
 * keys in it.
 */
import { CoreError } from '../../../src/core_bridge/native_core'
import { bytes, decode, encode, text, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { asBytes, digest, joined, sameBytes } from '../../model/keys'
import { SignedProfile } from '../../model/profile'

const prefix = 'velwyn-bot1:'
const checksumLength = 4

const Credential = growing({
  node: field(1, text),
  deviceId: field(2, text),
  signSecret: field(3, bytes),
  sealSecret: field(4, bytes),
  profile: field(5, SignedProfile),
})
type Credential = Value<typeof Credential>

/** The variant of base64 that needs no escaping in addresses. */
export const base64Url = (content: Uint8Array) =>
  btoa(Array.from(content, (byte) => String.fromCharCode(byte)).join(''))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')

/** `joined` copies the content, because `digest` takes no shared memory. */
const checksumOf = async (content: Uint8Array) => (await digest(asBytes(content))).subarray(0, checksumLength)

export const writeCredential = async (credential: Credential) => {
  const content = encode(Credential, credential)
  return prefix + base64Url(joined(await checksumOf(content), content))
}

export const readCredential = async (written: string) => {
  const trimmed = written.trim()
  if (!trimmed.startsWith(prefix)) {
    throw new CoreError('this is not a bot credential (it starts with velwyn-bot1:)')
  }
  try {
    const base64 = trimmed.slice(prefix.length).replaceAll('-', '+').replaceAll('_', '/')
    const whole = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
    const content = whole.subarray(checksumLength)
    if (sameBytes(await checksumOf(content), whole.subarray(0, checksumLength))) return decode(Credential, content)
  } catch {
    // the text is incomplete: refused below
  }
  throw new CoreError('the bot credential is damaged')
}
