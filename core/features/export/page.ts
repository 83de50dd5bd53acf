/** Exports all that this device has of an account into an archive, without keys and recovery words. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { part } from '../../../src/platform/part'
import { readPictureHeader } from '../../../src/platform/picture_header'
import type { SealedFile } from '../../model/attached'
import { channelsInOrder } from '../../model/community'
import { channelScope } from '../../model/kind'
import { nameIn } from '../../model/names'
import type { Said } from '../../model/said'
import type { ChannelCopy } from '../../page/channel_copy'
import type { CachedKind } from '../../page/file_cache'
import type { NodeClient } from '../../page/node_client'
import { contentAsText } from '../../page/records/attached'
import { withNames } from '../../page/records/people'
import type { Session } from '../../page/session'
import { communityName, inOrder } from '../feeds/communities'
import { friend } from '../friends/model'
import { blockedPeople } from '../people/blocked'
import { acquaintance, nameOfPerson } from '../people/finding'
import { ZipExport } from './archive'
import { asText, asWebPage, linkList, type WrittenMessage, webPage } from './written'

/**
 * A channel together with the node it came from, since its files are opened through that node
 * later.
 */
interface ExportedChannel {
  readonly node: NodeClient
  readonly channel: ChannelCopy
  /** The community's name and the channel's. */
  readonly names: readonly [string, string]
}

/**
 * A file along with what is needed to load it: the message it belongs to, and the kind that
 * decides whether its ending is read from the content.
 */
interface OwnFile {
  readonly source: ExportedChannel
  readonly messageId: string
  readonly file: SealedFile
  readonly kind: CachedKind
  readonly name: string
}

const json = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`

/** The files that were posted with a message. Pictures get their file ending later, when their content has been read. */
const filesOf = (source: ExportedChannel, { id: messageId, content }: Said): readonly OwnFile[] => {
  const { picture, files, gif, voice } = content
  // Gives an empty list for an absent file, so that the spreads below leave no gaps.
  const entry = (kind: CachedKind, file: SealedFile | undefined, name: string) =>
    file ? [{ source, messageId, file, kind, name }] : []
  // A GIF with an empty title is called `gif`. A voice message has the kind `file`, so it keeps
  // the ending given here.
  return [
    ...entry('picture', picture, 'picture'),
    ...entry('gif', gif, gif?.title || 'gif'),
    ...entry('file', voice, 'voice.webm'),
    ...files.flatMap((file) => entry('file', file, file.name)),
  ]
}

/**
 * Holds the state of a session's export. Both operations at the end of the file must reach the
 * same instance, otherwise the progress shown wouldn't belong to the running export.
 */
class Export {
  /**
   * Goes from `preparing` through `files` to `writing`, and keeps its last value after the export
   * until the next one starts. The counts are of files, not of messages.
   */
  progress: core.ExportProgress = { done: 0, total: 0, stage: 'preparing' }
  #running: Promise<number> | undefined

  constructor(private readonly session: Session) {}

  /** Returns the number of exported messages. A call while an archive is being written waits for that one instead. */
  run(path: string) {
    // Cleared after a failure too, so that the next call starts a new export rather than getting
    // the old error again.
    this.#running ??= this.#write(path).finally(() => {
      this.#running = undefined
    })
    return this.#running
  }

  async #write(path: string) {
    this.progress = { done: 0, total: 0, stage: 'preparing' }
    let messageCount = 0
    // If filling throws, the archive is discarded and the error goes on to the caller, so a count
    // is returned just for a finished archive.
    await ZipExport.write(this.session.host, path, async (archive) => {
      messageCount = await this.#fill(archive)
    })
    return messageCount
  }

  /**
   * Goes through the stored messages twice. The first pass collects the user's own files, because
   * the written messages contain archive paths, and these are known only once the files have been
   * added. The list holds references; contents are loaded later, one at a time.
   */
  async #fill(archive: ZipExport) {
    const sources = this.#sources()
    const ownFiles: OwnFile[] = []
    for (const source of sources) {
      for await (const messages of source.channel.stored()) {
        const mine = messages.filter(({ authorId, withdrawn }) => authorId === this.session.me && !withdrawn)
        ownFiles.push(...mine.flatMap((said) => filesOf(source, said)))
      }
    }
    const paths = await this.#addFiles(archive, ownFiles)
    this.progress = { ...this.progress, stage: 'writing' }
    await this.#addAccount(archive)
    let messageCount = 0
    const pages = []
    for (const source of sources) {
      const messages = await this.#messages(source, paths)
      // A channel without a readable message gets no pages and no link in the index.
      if (messages.length === 0) continue
      messageCount += messages.length
      // a channel can have the name of its community
      const title = [...new Set(source.names)].join(' – ')
      // The path is reserved without an ending, so the three formats share one name. Two channels
      // with the same title get different ones, such as `Team – general` and `Team – general (2)`.
      const path = archive.uniquePath('messages', title)
      await archive.addText(`${path}.json`, json(messages))
      await archive.addText(`${path}.txt`, asText(messages))
      // The page lies in `messages/`, one level below the top, so links to `files/` must go up by
      // one.
      await archive.addText(`${path}.html`, asWebPage(title, messages, '../'))
      pages.push({ title, path: `${path}.html` })
    }
    // Comes last, as the list of pages is complete only now.
    await archive.addText('index.html', webPage('Velwyn', linkList(pages)))
    return messageCount
  }

  #sources(): readonly ExportedChannel[] {
    return inOrder(this.session, this.session.communities).flatMap(({ node, community }) =>
      channelsInOrder(community).flatMap(([channelId, { name }]) => {
        // A channel that has no copy on this device is left out.
        const channel = node.copy.channels.get(channelScope(community.id, channelId))
        return channel ? { node, channel, names: [communityName(this.session, community), name] as const } : []
      }),
    )
  }

  /**
   * Returns each file's path in the archive, by the file's id. Files that can't be loaded are listed in `missing-files.txt`.
   */
  async #addFiles(archive: ZipExport, own: readonly OwnFile[]) {
    const paths = new Map<string, string>()
    const missing: string[] = []
    this.progress = { done: 0, total: own.length, stage: 'files' }
    for (const { source, messageId, file, kind, name } of own) {
      const { community, channelId } = source.channel
      const message = { communityId: community.id, channelId, messageId }
      // A file that can't be loaded becomes undefined, so that it ends up in the list of missing
      // files instead of ending the whole export.
      const content = await this.session.files.open(source.node, message, file, kind).catch(() => undefined)
      if (content) {
        // Pictures and GIFs have no ending in their name. With a header of the kind `png`,
        // `picture` becomes `files/picture.png`, and the next one `files/picture (2).png`. If no
        // header can be read, the name stays without an ending.
        const picture = kind === 'file' ? undefined : readPictureHeader(content)
        const path = archive.uniquePath('files', picture ? `${name}.${picture.kind}` : name)
        await archive.addFile(path, content)
        paths.set(file.fileId, path)
      } else {
        missing.push(`${source.names.join(' – ')}: ${name}`)
      }
      // Missing files count as done too, so that `done` reaches `total`.
      this.progress = { ...this.progress, done: this.progress.done + 1 }
    }
    if (missing.length > 0) await archive.addText('missing-files.txt', `${missing.join('\n')}\n`)
    return paths
  }

  async #addAccount(archive: ZipExport) {
    const { account, home } = this.session
    const { id, name, serverAddress } = account.view
    const { about, createdAt } = account.ownProfile
    const named = (userId: string) => ({ id: userId, name: nameOfPerson(acquaintance(this.session, userId)) })
    // The fields are picked one by one, so nothing else of the account gets into the archive.
    // Friend rows with the relation `none` are skipped.
    await archive.addText(
      'account.json',
      json({
        id,
        name,
        homeNode: serverAddress,
        about,
        createdAt: new Date(createdAt).toISOString(),
        devices: account.devices.map((device) => device.name),
        friends: [...home.copy.accountRows.all(friend)].flatMap(([userId, { relation }]) =>
          relation === 'none' ? [] : { ...named(userId), relation },
        ),
        blocked: await blockedPeople(this.session),
        communities: inOrder(this.session, this.session.communities).map(({ node, community }) => ({
          id: community.id,
          name: communityName(this.session, community),
          kind: community.about?.kind,
          node: node.copy.address,
          isOwner: community.isOwner(id),
        })),
      }),
    )
  }

  /** All messages of a channel that this device has, oldest first. */
  async #messages(source: ExportedChannel, paths: ReadonlyMap<string, string>) {
    const { community } = source.channel
    const found: WrittenMessage[] = []
    for await (const messages of source.channel.stored()) {
      for (const said of messages) {
        const { id, authorId, sentAt, withdrawn, unreadable, threadId, content } = said
        // Messages skipped here are missing from the returned count as well.
        if (withdrawn || unreadable) continue
        // Files of other people and files that couldn't be loaded have no path in the map, so
        // their bare name is written. The page makes links just of entries that start with
        // `files/`.
        const files = filesOf(source, said).map(({ file, name }) => paths.get(file.fileId) ?? name)
        // Thread, answer and files are spread in conditionally, so that a message without them has
        // no such keys in the JSON.
        found.push({
          id,
          author: nameIn(community, authorId),
          authorId,
          sentAt: new Date(sentAt).toISOString(),
          text: withNames(community, contentAsText(content)),
          ...(threadId && { thread: threadId }),
          ...(content.replyTo && { answers: content.replyTo }),
          ...(files.length > 0 && { files }),
        })
      }
    }
    // The stored messages come newest first, both the groups and the messages within them, so one
    // reversal of the whole list puts the oldest first.
    return found.reverse()
  }
}

const exportOf = part((session: Session) => new Export(session))

export const serveExport = (table: OperationTable<Session>) => {
  // The answer comes when the archive is finished; meanwhile the page can ask for the progress
  // below.
  table.serve(core.exportData, ({ filePath }, session) => exportOf(session).run(filePath))
  table.serve(core.exportProgress, (_args, session) => exportOf(session).progress)
}
