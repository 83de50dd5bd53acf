/** One page's connection to the node. */
import type { Bytes } from '../keys'

export interface SignedIn {
  readonly accountId: string
  readonly deviceId: string
}

export interface Connection {
  /** What the device must sign; good for one attempt. */
  challenge: Bytes | undefined
  signedIn: SignedIn | undefined
}
