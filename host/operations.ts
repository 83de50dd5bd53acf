/** Serves the operations that the page calls at its host. */
import { join } from 'node:path'
import { CoreError, messageOf } from '../src/core_bridge/native_core'
import { OperationTable } from '../src/core_bridge/serve'
import * as host from '../src/platform/host_operations'
import { webLoginBase, webLoginSiteOf } from '../src/platform/web_login_site'
import { Archive } from './archive'
import type { DeviceStore } from './device_store'
import { downloadsDirectory } from './downloads'
import { GlobalKeys } from './global_keys'
import type { Mailbox } from './mailbox'
import { linkMailbox } from './opened_links'
import { playingPrograms } from './playing_programs'
import { Recordings } from './program_sound'
import { OpenedFiles, openWithSystem, saveFile } from './saved_files'
import { servingProcess } from './system/data_directory'
import { replaceFile } from './system/files'
import { localNodeAddress } from './system/node_process'
import { fetchFromWeb, postToWeb } from './system/web'

/** Settings that the page needs as soon as it starts. It writes these files, and the host gives them to the next page. */
const startFiles = new Set(['language', 'appearance.json'])

/** Opens a web address in the person's browser. */
const openAddress = (address: string) => {
  const url = URL.canParse(address) ? new URL(address) : undefined
  return url?.protocol === 'http:' || url?.protocol === 'https:' ? openWithSystem(url.href) : false
}

/** How long to wait for a website. */
const webTimeoutMs = 10_000

const fetchPublic = async (address: string, mostBytes: number) => {
  const allowsPrivate = process.env.VELWYN_DEV_ALLOW_LOCAL === '1'
  const answer = await fetchFromWeb(address, {
    mostBytes,
    timeoutMs: webTimeoutMs,
    allowsPrivate,
  }).catch(() => {})
  return answer?.ok ? answer : undefined
}

/**
 * Sends a sign-in to the one website that the environment names, which may be on this machine. The page can't choose another
 * address, and redirects aren't followed.
 */
const bringToLoginSite = (content: string) => {
  const site = webLoginSiteOf(process.env.VELWYN_WEB_LOGIN_SITE)
  if (!site) throw new Error('VELWYN_WEB_LOGIN_SITE names no website')
  const headers = { 'Content-Type': 'application/json' }
  return postToWeb(`${site}${webLoginBase}/sign-in`, content, headers, {
    timeoutMs: webTimeoutMs,
    allowsPrivate: true,
  }).catch((error) => {
    throw new CoreError(`The site couldn't be reached: ${messageOf(error)}`)
  })
}

interface Parts {
  readonly dataDirectory: string
  readonly store: DeviceStore
  /** The data folder of this machine's home node. */
  readonly nodeDirectory?: string
  /** Links that the person opened with Velwyn. */
  readonly links?: Mailbox<string>
  /** The folder with the programs that the host starts. Tests start none. */
  readonly programFolder?: string
}

export const hostOperations = ({
  dataDirectory,
  store,
  nodeDirectory,
  links = linkMailbox(),
  programFolder = '',
}: Parts) => {
  const table = new OperationTable<AbortSignal>()
  const openedFiles = new OpenedFiles(dataDirectory)
  table.serve(host.writeStartFile, ({ name, content }) => {
    if (!startFiles.has(name)) throw new Error('not a start-up file')
    replaceFile(join(dataDirectory, name), content)
  })
  table.serve(host.openAddress, ({ address }) => openAddress(address))
  table.serve(host.printLine, ({ line }) => console.log(line))
  table.serve(host.downloadsDirectory, () => downloadsDirectory())
  table.serve(host.saveNewFile, ({ directory, name, content }) => saveFile(directory, name, content))
  table.serve(host.openHarmlessFile, ({ name, content }) => openedFiles.open(name, content))
  table.serve(host.fetchPublic, ({ address, mostBytes }) => fetchPublic(address, mostBytes))
  table.serve(host.bringToLoginSite, ({ content }) => bringToLoginSite(content))
  table.serve(host.storeRead, ({ keys }) => store.read(keys))
  table.serve(host.storeRange, (range) => store.range(range))
  table.serve(host.storeWrite, ({ changes, erased }) => store.write(changes, erased))
  table.serve(host.storeLockCopy, ({ secret }) => store.key.saveLockedCopy(secret))
  table.serve(host.storeUnlock, ({ secret }) => store.key.unlock(secret))
  table.serve(host.storeKeyPlace, () => store.key.storage())
  table.serve(host.storeSize, () => store.size())
  table.serve(host.storeMeasure, (range) => store.measure(range))
  table.serve(host.storeErase, () => store.erase())
  // while the home node isn't running, another program may listen at its port
  table.serve(
    host.isImpostor,
    ({ address }) =>
      nodeDirectory !== undefined &&
      address === localNodeAddress(nodeDirectory) &&
      servingProcess(nodeDirectory) === undefined,
  )
  table.serve(host.openedLinks, (_nothing, pageGone) => links.take(pageGone))
  const archive = new Archive()
  table.serve(host.beginArchive, ({ path }, pageGone) => archive.begin(path, pageGone))
  table.serve(host.appendToArchive, ({ content }) => archive.append(content))
  table.serve(host.finishArchive, () => archive.finish())
  table.serve(host.discardArchive, () => archive.discard())
  const globalKeys = new GlobalKeys(join(programFolder, 'global_keys.js'))
  table.serve(host.bindGlobalKeys, ({ keys }, pageGone) => globalKeys.bind(keys, pageGone))
  table.serve(host.globalKeyPresses, (_nothing, pageGone) => globalKeys.presses(pageGone))
  const recordings = new Recordings()
  table.serve(host.listPlayingPrograms, () => playingPrograms())
  table.serve(host.beginProgramSound, ({ programId }, pageGone) => recordings.begin(programId, pageGone))
  table.serve(host.programSound, ({ recording }, pageGone) => recordings.take(recording, pageGone))
  table.serve(host.endProgramSound, ({ recording }) => recordings.end(recording))
  return table
}
