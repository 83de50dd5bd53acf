/**
 * The files that a node stores for its communities: sealed ones from their channels, and the communities' own pictures. A file
 * is stored only when it is complete.
 */
import { statfsSync } from 'node:fs'
import { dirname } from 'node:path'
import { mostFileBytes, mostFiles } from '../model/attached'
import { dayMs } from '../model/times'
import { nodeDiskFull } from '../protocol/node_operations'
import type { NodeDatabase } from './database'
import { refuse } from './rules'
import { digestId } from './signatures'

/** The `channelId` of files that belong to the community itself, such as emoji. */
export const noChannel = ''

export interface StoredFile {
  readonly id: string
  readonly communityId: string
  /** Or `noChannel`. */
  readonly channelId: string
  /** Who stored it. */
  readonly accountId: string
  /** The message or emoji that uses the file; empty until there is one. */
  readonly belongsTo: string
  readonly size: number
  /** When the file was first stored, at this node or an earlier one. */
  readonly storedAt: number
}

interface NewFile extends Omit<StoredFile, 'size' | 'storedAt'> {
  readonly storedAt?: number
}

interface StorageRules {
  /** If there is no room for a new file, the oldest ones are deleted. */
  readonly oldestFirst: boolean
  /** How many days files stay; 0 is for ever. */
  readonly keepDays: number
}

interface Removable {
  readonly number: number
  readonly size: number
}
const sizeOfAll = (files: readonly Removable[]) => files.reduce((all, { size }) => all + size, 0)

/** How many bytes of files without a message a person can have in a community: enough for two messages that are being sent. */
const mostUnused = 2 * (mostFiles + 2) * mostFileBytes
/** Files leave this much of the disk free for messages. */
const reservedBytes = 200 * 1024 ** 2

const columns = `id, community AS communityId, channel AS channelId, account AS accountId, belongs_to AS belongsTo, size, stored AS storedAt`
const inChannels = "channel <> ''"

/**
 * The id under which a file of a copied announcement is stored. Several channels may have copies of the same announcement, and
 * each copy has files of its own.
 */
export const copiedFileId = (messageId: string, fileId: string) => digestId(`${messageId} ${fileId}`)

export class Files {
  readonly #find
  readonly #list
  readonly #put
  readonly #read
  readonly #attach
  readonly #removeAttached
  readonly #used
  readonly #oldest
  readonly #ownUnused
  readonly #othersUnused
  readonly #remove
  readonly #rules
  readonly #setRules
  readonly #removeOld

  constructor(
    private readonly database: NodeDatabase,
    /** How many bytes one community may use. */
    private readonly quota: number,
  ) {
    this.#find = database.prepare<[string, string], StoredFile>(
      `SELECT ${columns} FROM files WHERE community = ? AND id = ?`,
    )
    this.#list = database.prepare<[string, number, number], StoredFile & { readonly number: number }>(
      `SELECT number, ${columns} FROM files WHERE community = ? AND number > ? ORDER BY number LIMIT ?`,
    )
    this.#put = database.prepare(
      `INSERT INTO files (id, community, channel, account, belongs_to, size, stored, content)
       VALUES (@id, @communityId, @channelId, @accountId, @belongsTo, @size, @stored, @content)`,
    )
    this.#read = database.prepare<[number, number, string, string], { piece: Buffer }>(
      'SELECT substr(content, ?, ?) AS piece FROM files WHERE community = ? AND id = ?',
    )
    this.#attach = database.prepare('UPDATE files SET belongs_to = ? WHERE community = ? AND id = ?')
    this.#removeAttached = database.prepare('DELETE FROM files WHERE community = ? AND channel = ? AND belongs_to = ?')
    this.#used = database.prepare<[string], { size: number | null }>(
      'SELECT sum(size) AS size FROM files WHERE community = ?',
    )
    this.#oldest = database.prepare<[string], Removable>(
      `SELECT number, size FROM files WHERE community = ? AND ${inChannels} ORDER BY number`,
    )
    /** Uploads without a message. */
    const unused = (whose: string) =>
      database.prepare<[string, string], Removable>(
        `SELECT number, size FROM files WHERE community = ? AND ${inChannels} AND belongs_to = '' AND ${whose} ORDER BY number`,
      )
    this.#ownUnused = unused('account = ?')
    this.#othersUnused = unused('account <> ?')
    this.#remove = database.prepare('DELETE FROM files WHERE number = ?')
    this.#rules = database.prepare<[string], { oldestFirst: number; keepDays: number }>(
      'SELECT oldest_first AS oldestFirst, keep_days AS keepDays FROM storage WHERE community = ?',
    )
    this.#setRules = database.prepare(
      `INSERT INTO storage (community, oldest_first, keep_days) VALUES (?, ?, ?)
       ON CONFLICT DO UPDATE SET oldest_first = excluded.oldest_first, keep_days = excluded.keep_days`,
    )
    this.#removeOld = database.prepare<[string, number]>(
      `DELETE FROM files WHERE community = ? AND ${inChannels} AND stored < ?`,
    )
  }

  /** The ids are chosen by pages, and are unique only within a community. */
  find(communityId: string, id: string) {
    return this.#find.get(communityId, id)
  }

  /** The files of a community, oldest first: all of them, or at most `count` after one with a certain number. */
  list(communityId: string, after = 0, count = -1) {
    return this.#list.all(communityId, after, count)
  }

  /** Throws if a file wouldn't fit, before it is uploaded. */
  demandRoom(communityId: string, accountId: string, size: number) {
    const limit = this.limit(communityId)
    const removable = sizeOfAll(this.#othersUnused.all(communityId, accountId))
    const fits = this.used(communityId) - removable + size <= limit
    if (!fits && (!this.rules(communityId).oldestFirst || size > limit)) this.#refuseFull(limit)
  }

  /** Stores a whole file, within a change. */
  put(file: NewFile, content: Uint8Array) {
    const { communityId, accountId, storedAt } = file
    this.#makeRoom(communityId, accountId, content.length)
    try {
      const now = Date.now()
      this.#put.run({ ...file, size: content.length, stored: Math.min(storedAt || now, now), content })
    } catch (error) {
      if ((error as { code?: string }).code === 'SQLITE_FULL') refuse(nodeDiskFull)
      throw error
    }
  }

  read({ communityId, id }: StoredFile, from: number, length: number): Uint8Array {
    return this.#read.get(from + 1, length, communityId, id)?.piece ?? new Uint8Array()
  }

  /** Assigns somebody's uploads to the message that they belong to. Returns false if one of them doesn't exist. */
  attach(ids: readonly string[], messageId: string, accountId: string, communityId: string, channelId: string) {
    for (const id of ids) {
      const file = this.find(communityId, id)
      const isTheirs = file?.accountId === accountId && file.communityId === communityId && file.channelId === channelId
      if (!isTheirs || (file.belongsTo !== '' && file.belongsTo !== messageId)) return false
      this.#attach.run(messageId, communityId, id)
    }
    return true
  }

  /** Deletes the files of a message; with `noChannel`, those of an emoji, an event or the like. */
  removeAttached(communityId: string, channelId: string, belongsTo: string) {
    this.#removeAttached.run(communityId, channelId, belongsTo)
  }

  removeAll(communityId: string) {
    this.database.prepare('DELETE FROM files WHERE community = ?').run(communityId)
    this.database.prepare('DELETE FROM storage WHERE community = ?').run(communityId)
  }

  used(communityId: string) {
    return this.#used.get(communityId)?.size ?? 0
  }

  /** How many bytes a community can use: less than its quota if the disk has no more. */
  limit(communityId: string) {
    const { bavail, bsize } = statfsSync(dirname(this.database.name))
    const read = (name: string) => this.database.pragma(name, { simple: true }) as number
    const free = bavail * bsize + read('freelist_count') * read('page_size') - reservedBytes
    return Math.min(this.quota, this.used(communityId) + Math.max(0, free))
  }

  rules(communityId: string): StorageRules {
    const { oldestFirst = 0, keepDays = 0 } = this.#rules.get(communityId) ?? {}
    return { oldestFirst: oldestFirst !== 0, keepDays }
  }

  setRules(communityId: string, { oldestFirst, keepDays }: StorageRules) {
    this.#setRules.run(communityId, oldestFirst ? 1 : 0, keepDays)
    // only in this community: checking all of them takes a while
    if (keepDays > 0) this.#removeOld.run(communityId, Date.now() - keepDays * dayMs)
  }

  /** Deletes files that were kept long enough, and uploads for which no message came within a day. */
  clean(now = Date.now()) {
    this.database
      .prepare(
        `DELETE FROM files WHERE number IN (
           SELECT number FROM files LEFT JOIN storage USING (community) WHERE ${inChannels} AND
           ((belongs_to = '' AND stored < @yesterday) OR (keep_days > 0 AND stored < @now - keep_days * ${dayMs})))`,
      )
      .run({ now, yesterday: now - dayMs })
  }

  #makeRoom(communityId: string, accountId: string, size: number) {
    this.demandRoom(communityId, accountId, size)
    const own = this.#ownUnused.all(communityId, accountId)
    this.#removeSome(own, sizeOfAll(own) + size - mostUnused)
    const missing = this.used(communityId) + size - this.limit(communityId)
    if (missing <= 0) return
    const rest = this.#removeSome(this.#othersUnused.all(communityId, accountId), missing)
    if (rest > 0) this.#removeSome(this.#oldest.all(communityId), rest)
  }

  /** Deletes the first of some files until enough room is free. Returns how much is still missing. */
  #removeSome(files: readonly Removable[], missing: number) {
    let rest = missing
    for (const { number, size } of files) {
      if (rest <= 0) break
      this.#remove.run(number)
      rest -= size
    }
    return rest
  }

  #refuseFull(limit: number) {
    // the disk is full, not the community's quota: then it doesn't help that its owner deletes old files
    if (limit < this.quota) refuse(nodeDiskFull)
    const size = `${Number((limit / 1024 ** 2).toFixed(1))} MB`
    refuse(`this community has used all its storage (${size}); its owner can make room by deleting old files`)
  }
}
