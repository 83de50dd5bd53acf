/** What the page sends to its signature workers. */
import { bytes, fields, list } from '../../src/core_bridge/wire'

export const Questions = list(fields({ publicKey: bytes, signed: bytes, signature: bytes }))

export interface AskedTogether {
  readonly number: number
  readonly questions: Uint8Array
}
