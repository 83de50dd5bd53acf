/**
 * The files and pictures of messages. Each is sealed with a key of its own that only its message has; until the message has
 * gone, they wait in the device's store.
 */
import { CoreError } from '../../src/core_bridge/native_core'
import { bytes } from '../../src/core_bridge/wire'
import type { StoredChange } from '../../src/platform/host_operations'
import type { Attached, SealedFile } from '../model/attached'
import { idFromBytes, randomId } from '../model/ids'
import { digest, joined, randomBytes, sealAlike, unseal } from '../model/keys'
import { readPiece } from '../protocol/file_operations'
import type { KeptFiles, KeptKind } from './kept_files'
import type { NodeClient } from './node_client'
import { put, remove, type Store } from './store'
import { download, Upload } from './transfers'

/** A message, where it stands. */
export interface MessagePlace {
  readonly communityId: string
  readonly channelId: string
  readonly messageId: string
}

/**
 * What a file is kept under. Its id alone was chosen by whoever sent it, and anybody can name it in a message of their own:
 * nothing that they bring there takes its place.
 */
const keptName = async ({ communityId, channelId, messageId }: MessagePlace, { fileId, key }: SealedFile) =>
  idFromBytes(await digest(joined(utf8.encode([communityId, channelId, messageId, fileId, ''].join('/')), key)))

const utf8 = new TextEncoder()

/** Each file of a message, with what it is kept as. */
const kindsOf = ({ picture, gif, link, files, voice }: Attached) => {
  const of = (kind: KeptKind, ...some: readonly (SealedFile | undefined)[]) =>
    some.flatMap((file) => (file ? { kind, file } : []))
  return [...of('picture', picture, link?.picture), ...of('file', ...files, voice), ...of('gif', gif)]
}

const waitingKey = (fileId: string) => `waiting-file/${fileId}`

export class SealedFiles {
  /** Those of messages that wait, by their ids. */
  readonly #waiting = new Map<string, Uint8Array>()
  /** What has come of them. */
  readonly #uploads = new Map<string, Promise<Upload>>()

  constructor(
    private readonly store: Store,
    private readonly kept: KeptFiles,
  ) {}

  /** Makes a file ready to go with a message, in whose content the answer belongs. */
  add(content: Uint8Array): SealedFile {
    const file = { fileId: randomId(), key: randomBytes(32) }
    this.#waiting.set(file.fileId, content)
    return file
  }

  /** What has them outlast a restart. */
  stored(files: readonly SealedFile[]): readonly StoredChange[] {
    return files.flatMap(({ fileId }) => {
      const content = this.#waiting.get(fileId)
      return content ? put(waitingKey(fileId), bytes, content) : []
    })
  }

  /** The content of a file that waits. */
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

  /** The node knows again what a page that was closed meanwhile had begun to bring. */
  async #sealed(file: SealedFile) {
    return new Upload(file.fileId, await sealAlike(joined(file.key), await this.waiting(file), file.fileId))
  }

  /** What was sent from here shows at once. */
  async keep(message: MessagePlace, content: Attached) {
    for (const { kind, file } of kindsOf(content))
      await this.kept.put(kind, await keptName(message, file), await this.waiting(file))
  }

  /** Makes what went with a message ready to go with it once more, to another node. */
  async takeUp(node: NodeClient, message: MessagePlace, content: Attached) {
    for (const { kind, file } of kindsOf(content))
      this.#waiting.set(file.fileId, await this.open(node, message, file, kind))
  }

  /** What erases them when their message has gone, or never will. */
  forgotten(files: readonly SealedFile[]): readonly StoredChange[] {
    for (const { fileId } of files) {
      this.#waiting.delete(fileId)
      this.#uploads.delete(fileId)
    }
    return files.map(({ fileId }) => remove(waitingKey(fileId)))
  }

  async open(node: NodeClient, message: MessagePlace, file: SealedFile, kind: KeptKind) {
    const { fileId, key } = file
    const name = await keptName(message, file)
    const known = await this.kept.get(kind, name)
    if (known) return known
    const { communityId, messageId } = message
    const sealed = await download((from, most) => node.ask(readPiece, { communityId, fileId, from, messageId, most }))
    if (key.length !== 32) throw new CoreError('bad file key')
    const content = await unseal(joined(key), sealed, fileId).catch(() => {
      throw new CoreError("the file can't be decrypted")
    })
    // shown all the same where the disk is full
    await this.kept.put(kind, name, content).catch(() => {})
    return content
  }
}
