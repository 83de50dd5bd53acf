/**
 * Files and pictures of messages. Each is sealed with a key of its own, which only its message contains. Until the message is
 * sent, they wait in the device's store.
 */
import { CoreError } from '../../src/core_bridge/native_core'
import { bytes } from '../../src/core_bridge/wire'
import type { StoredChange } from '../../src/platform/host_operations'
import type { Attached, SealedFile } from '../model/attached'
import { idFromBytes, randomId } from '../model/ids'
import { asBytes, digest, joined, randomBytes, sameBytes, sealAlike, unseal } from '../model/keys'
import { readPiece } from '../protocol/file_operations'
import type { CachedKind, FileCache } from './file_cache'
import type { NodeClient } from './node_client'
import { put, remove, type Store } from './store'
import { download, Upload } from './transfers'

export interface MessagePlace {
  readonly communityId: string
  readonly channelId: string
  readonly messageId: string
}

/**
 * The name of a file in the cache. Made from the message and the file's key too: senders choose the id, so somebody could use
 * one again in a message of their own, and replace the file here.
 */
const cacheName = async ({ communityId, channelId, messageId }: MessagePlace, { fileId, key }: SealedFile) =>
  idFromBytes(await digest(joined(utf8.encode(`${communityId}/${channelId}/${messageId}/${fileId}/`), key)))

const utf8 = new TextEncoder()

/** All files of a message, each with its kind in the cache. */
const filesWithKinds = ({ picture, gif, link, files, voice }: Attached) => {
  const of = (kind: CachedKind, ...some: readonly (SealedFile | undefined)[]) =>
    some.flatMap((file) => (file ? { kind, file } : []))
  return [...of('picture', picture, link?.picture), ...of('file', ...files, voice), ...of('gif', gif)]
}

const waitingKey = (fileId: string) => `waiting-file/${fileId}`

export class SealedFiles {
  /** The files of messages that aren't sent yet, by id. */
  readonly #waiting = new Map<string, Uint8Array>()
  /** The uploads of these files, by id. */
  readonly #uploads = new Map<string, Promise<Upload>>()

  constructor(
    private readonly store: Store,
    private readonly cache: FileCache,
  ) {}

  /** Prepares a file for sending. The result belongs into the content of its message. */
  async add(content: Uint8Array): Promise<SealedFile> {
    const file = { fileId: randomId(), key: randomBytes(32), digest: await digest(asBytes(content)) }
    this.#waiting.set(file.fileId, content)
    return file
  }

  /** The changes that write these files to the store, so that they outlast a restart. */
  changesToStore(files: readonly SealedFile[]): readonly StoredChange[] {
    return files.flatMap(({ fileId }) => {
      const content = this.#waiting.get(fileId)
      return content ? put(waitingKey(fileId), bytes, content) : []
    })
  }

  /** The content of a file that isn't sent yet. */
  async waiting({ fileId }: SealedFile) {
    const content = this.#waiting.get(fileId) ?? (await this.store.read(waitingKey(fileId), bytes))
    if (!content) throw new CoreError('That file is no longer there.')
    this.#waiting.set(fileId, content)
    return content
  }

  async upload(node: NodeClient, communityId: string, channelId: string, files: readonly SealedFile[]) {
    for (const file of files) {
      const { fileId } = file
      const upload = this.#uploads.get(fileId) ?? this.#sealed(file)
      this.#uploads.set(fileId, upload)
      upload.catch(() => this.#uploads.delete(fileId))
      await (await upload).bring(node, { communityId, channelId })
    }
  }

  /** The file is sealed to the same bytes each time, so that the node can continue an upload from before a restart. */
  async #sealed(file: SealedFile) {
    return new Upload(file.fileId, await sealAlike(asBytes(file.key), await this.waiting(file), file.fileId))
  }

  /** Puts the files of a sent message into the cache, so that they show at once. */
  async cacheSent(message: MessagePlace, content: Attached) {
    for (const { kind, file } of filesWithKinds(content))
      await this.cache.put(kind, await cacheName(message, file), await this.waiting(file))
  }

  /** Fetches the files of a sent message, and prepares them for being sent to another node. */
  async prepareAgain(node: NodeClient, message: MessagePlace, content: Attached) {
    for (const { kind, file } of filesWithKinds(content))
      this.#waiting.set(file.fileId, await this.open(node, message, file, kind))
  }

  /** Drops files from memory that are no longer to be sent. */
  forget(files: readonly SealedFile[]) {
    for (const { fileId } of files) {
      this.#waiting.delete(fileId)
      this.#uploads.delete(fileId)
    }
  }

  /** Forgets files after their message was sent or discarded, and returns the changes that delete them from the store. */
  changesToDelete(files: readonly SealedFile[]): readonly StoredChange[] {
    this.forget(files)
    return files.map(({ fileId }) => remove(waitingKey(fileId)))
  }

  async open(node: NodeClient, message: MessagePlace, file: SealedFile, kind: CachedKind) {
    const { fileId, key } = file
    const name = await cacheName(message, file)
    const cached = await this.cache.get(kind, name)
    if (cached) return cached
    const sealed = await download((from, most) => node.ask(readPiece, { ...message, fileId, from, most }))
    if (key.length !== 32) throw new CoreError('bad file key')
    const content = await unseal(asBytes(key), sealed, fileId).catch(() => {
      throw new CoreError("the file can't be decrypted")
    })
    const isGenuine = file.digest.length === 0 || sameBytes(await digest(content), file.digest)
    if (!isGenuine) throw new CoreError("the file can't be decrypted")
    // if the disk is full, the file is shown all the same
    await this.cache.put(kind, name, content).catch(() => {})
    return content
  }
}
