/** The page's connection to its host. Tests of views have no host: files aren't written then, and addresses aren't opened. */
import { Link, type RemoteOperation } from '../core_bridge/link'
import { CoreError } from '../core_bridge/native_core'
import * as operations from './host_operations'
import type { StartFile } from './start_data'

let link: Link | undefined

/**
 * Called once, at start-up. `onLost` is called when the host has ended, or when another window has taken over the connection.
 */
export const connectHost = async (onLost: () => void) => {
  const address = new URL('host', document.baseURI)
  address.protocol = 'ws:'
  link = await Link.open(new WebSocket(address), address.host)
  link.onClose = onLost
}

export const callHost = <A, R>(operation: RemoteOperation<A, R>, args: A): Promise<R> => {
  if (!link) throw new CoreError('the connection is gone')
  return link.call(operation, args)
}

export const writeStartFile = async (name: StartFile, content: string) => {
  if (link) await callHost(operations.writeStartFile, { name, content })
}

/** Opens a web address in the person's browser. Resolves with false if that fails. */
export const openAddress = async (address: string) => (link ? callHost(operations.openAddress, { address }) : false)

/** The person's folder for downloads. It may not exist yet. */
export const downloadsDirectory = async () => (link ? callHost(operations.downloadsDirectory, {}) : '')
