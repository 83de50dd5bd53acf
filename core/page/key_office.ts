/** Gets the keys of channels from a node, and offers it new ones. */
import type { KeyOffice } from '../model/sealing'
import { findKeys, offerKey } from '../protocol/node_operations'
import type { Connections } from './connections'

export const keyOffice = (connections: Connections, address: string): KeyOffice => ({
  find: (communityId, channelId) => connections.ask(address, findKeys, { communityId, channelId }),
  offer: (communityId, channelId, key) => connections.ask(address, offerKey, { communityId, channelId, key }),
})
