/** What the host does for its page. */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { CoreError } from '../src/core_bridge/native_core'
import { OperationTable } from '../src/core_bridge/serve'
import * as host from '../src/platform/host_operations'
import type { DeviceStore } from './device_store'
import { downloadsDirectory } from './downloads'
import { replaceFile } from './files'

const startFiles = new Set(['language', 'appearance.json'])

const openers: Readonly<Partial<Record<NodeJS.Platform, readonly string[]>>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

/** Hands a web address to the person's browser, without a shell between. */
const openAddress = (address: string) => {
  const url = URL.canParse(address) ? new URL(address) : undefined
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return false
  const [program = 'xdg-open', ...args] = openers[process.platform] ?? ['xdg-open']
  return new Promise<boolean>((resolve) => {
    const opener = spawn(program, [...args, url.href], { detached: true, stdio: 'ignore' })
    opener.on('error', () => resolve(false))
    opener.on('spawn', () => resolve(true))
    opener.unref()
  })
}

export const hostOperations = (dataDirectory: string, store: DeviceStore) => {
  const table = new OperationTable()
  table.serve(host.writeStartFile, ({ name, content }) => {
    if (!startFiles.has(name)) throw new CoreError('not a start-up file')
    replaceFile(join(dataDirectory, name), content)
  })
  table.serve(host.openAddress, ({ address }) => openAddress(address))
  table.serve(host.printLine, ({ line }) => console.log(line))
  table.serve(host.downloadsDirectory, () => downloadsDirectory())
  table.serve(host.storeRead, ({ keys }) => store.read(keys))
  table.serve(host.storeRange, (range) => store.range(range))
  table.serve(host.storeWrite, ({ changes, erased }) => store.write(changes, erased))
  table.serve(host.storeLockCopy, ({ secret }) => store.keepLockedCopy(secret))
  table.serve(host.storeUnlock, ({ secret }) => store.unlock(secret))
  table.serve(host.storeErase, () => store.erase())
  return table
}
