/** The node that keeps the keys of its channels, as a page asks it for them. */
import type { KeyOffice } from '../model/sealing'
import { findKeys, offerKey } from '../protocol/node_operations'
import type { Connections } from './connections'

export const keyOffice = (connections: Connections, address: string): KeyOffice => ({
  find: (communityId, channelId) => connections.ask(address, findKeys, { communityId, channelId }),
  offer: (communityId, channelId, key) => connections.ask(address, offerKey, { communityId, channelId, key }),
})
