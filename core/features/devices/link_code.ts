/** The code that a person copies from one device to another to link them: 60 random bits, valid for one link. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { idFromBytes } from '../../model/ids'
import { derive, randomBytes, stretch } from '../../model/keys'
import { nodeAddress } from '../../page/connections'

/** Without characters that look like others. */
const alphabet = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ'

export const newCode = () => {
  const code = [...randomBytes(12)].map((byte) => alphabet[byte & 31]).join('')
  return code.replace(/(.{4})(.{4})/, '$1-$2-')
}

/** Derives from a code the name of the box where the devices meet, and the key for its contents. */
export const secretsOf = async (typed: string) => {
  const code = typed.toUpperCase().replace(/[\s-]/g, '')
  if (code.length !== 12 || [...code].some((character) => !alphabet.includes(character))) {
    throw new CoreError('A code has 12 letters and digits, like R3VD-8NWC-J6LZ.')
  }
  const secret = await stretch(code, new TextEncoder().encode('velwyn link'))
  return { box: idFromBytes(await derive(secret, 'velwyn link box')), key: await derive(secret, 'velwyn link key') }
}

/** The text of the QR code. It contains the home node's address too, so that the person needn't type it. */
export const linkText = (address: string, code: string) =>
  `velwyn://link?${new URLSearchParams({ node: address, code })}`

export const readLinkText = (scanned: string): readonly [address: string, code: string] => {
  const link = URL.canParse(scanned) ? new URL(scanned) : undefined
  const node = link?.searchParams.get('node')
  const code = link?.searchParams.get('code')
  if (link?.protocol !== 'velwyn:' || link.hostname !== 'link' || !node || !code) {
    throw new CoreError('not a Velwyn link code')
  }
  return [nodeAddress(node), code]
}
