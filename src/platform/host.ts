/** The page's link to its host. Without a host, as in tests of views, files are written nowhere and nothing opens. */
import { Link, type RemoteOperation } from '../core_bridge/link'
import { CoreError } from '../core_bridge/native_core'
import * as operations from './host_operations'
import type { StartFile } from './start_data'

let link: Link | undefined

/** Connects once, at start-up; `onLost` is told when the host has ended or another window took over. */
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

export const writeFile = async (name: StartFile, content: string) => {
  if (link) await callHost(operations.writeStartFile, { name, content })
}

/** Opens a web address outside of the application; false when nothing could open it. */
export const openAddress = async (address: string) => (link ? callHost(operations.openAddress, { address }) : false)

/** The folder for downloads, which may not be there yet. */
export const downloadsDirectory = async () => (link ? callHost(operations.downloadsDirectory, {}) : '')
