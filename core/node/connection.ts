/** One page's connection to the node. */
import type { Bytes } from '../model/keys'
import type { PageFeed } from './page_feed'
import type { Holder } from './shares'

export interface SignedIn extends Holder {
  readonly accountId: string
  readonly deviceId: string
}

export interface Connection {
  /** The address that it comes from. */
  readonly from: string
  /** What the device must sign; good for one attempt. */
  challenge: Bytes | undefined
  signedIn: SignedIn | undefined
  /** Keeps the page's copy of the rows up to date, once it has asked for news. */
  feed: PageFeed | undefined
  close(): void
}
