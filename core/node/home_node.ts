/** A home node: its parts, and who serves which operation. */
import { dirname } from 'node:path'
import { CoreError } from '../../src/core_bridge/native_core'
import { Action, type Operation } from '../../src/core_bridge/operations'
import { OperationTable } from '../../src/core_bridge/serve'
import { serveStructure } from '../features/channels/node'
import { serveConversations } from '../features/conversations/node'
import { serveEmoji } from '../features/emoji/node'
import { serveTransfers } from '../features/files/node'
import { serveGifs } from '../features/gifs/node'
import { serveInvitations } from '../features/invitations/node'
import { serveMembers } from '../features/members/node'
import { serveWriting } from '../features/messages/node'
import { serveMoving } from '../features/moving/node'
import { serveOwnRows } from '../features/people/node'
import { servePortraits } from '../features/people/portraits'
import { serveReports } from '../features/people/reports'
import { serveStorage } from '../features/storage/node'
import { isId } from '../model/ids'
import { activeDevices, type Profile } from '../model/profile'
import { about, type LogEntry, logEntry } from '../model/rows'
import { hurry, news, passOn } from '../protocol/node_operations'
import { Accounts } from './accounts'
import { Changes } from './changes'
import { Communities } from './communities'
import type { Connection, SignedIn } from './connection'
import type { NodeDatabase } from './database'
import { Files } from './files'
import { News } from './news'
import { officeScope, People } from './people'
import { Presence } from './presence'
import { dayMs, minuteMs, Rates } from './rates'
import { Rows } from './rows'
import { demand } from './rules'
import { settingsFrom } from './settings'
import { serveSignIn } from './sign_in'

type Served<A, R> = Pick<Operation<A, R>, 'number' | 'args' | 'result'>

/** Answers of changes are repeated to pages that ask again within this time. */
const answersKeptMs = 30 * dayMs

/** More than a page asks that carries a community with all its files to another node. */
const requestsAMinute = 30_000

/** Nobody arranges a community faster. */
const changesAMinute = 300

/** Carries a refusal out of a change that it undoes. */
class Refused extends CoreError {
  constructor(readonly reply: Uint8Array) {
    super()
  }
}

export class HomeNode {
  /** What pages ask on their connections. */
  readonly table = new OperationTable<Connection>()
  /** Who is signed in. */
  readonly present = new Set<Connection>()
  readonly rows: Rows
  readonly files: Files
  readonly accounts: Accounts
  readonly communities: Communities
  readonly people: People
  readonly news: News
  readonly changes: Changes
  readonly rates: Rates
  /** Where the node keeps everything. */
  readonly folder: string
  readonly #presence: Presence
  /** The core's own operations that pages pass on. */
  readonly #changing = new OperationTable<SignedIn>()
  readonly #asking = new OperationTable<SignedIn>()

  constructor(
    private readonly database: NodeDatabase,
    readonly address: string,
    readonly settings = settingsFrom({}),
  ) {
    this.folder = dirname(database.name)
    this.rates = new Rates(settings.limitsPace)
    this.rows = new Rows(database)
    this.files = new Files(database, settings.storageBytes)
    this.accounts = new Accounts(database)
    this.communities = new Communities(this.rows)
    this.people = new People(this.rows, this.accounts, this.communities)
    this.news = new News(this.rows, this.communities, (reader, communityId) => this.#presence.met(reader, communityId))
    this.changes = new Changes(database, this.rows, {
      written: (row) => {
        this.communities.written(row)
        if (row.kind === about.number && !row.value) this.files.removeAll(row.scope)
      },
      undone: (rows) => {
        for (const { scope } of rows) this.communities.forget(scope)
      },
      committed: (rows) => this.news.committed(rows),
    })
    this.#presence = new Presence(this)
    this.#serveNews()
    this.#servePassedOn()
    serveSignIn(this)
    serveInvitations(this)
    serveConversations(this)
    serveStructure(this)
    serveMembers(this)
    serveMoving(this)
    serveWriting(this)
    serveTransfers(this)
    serveEmoji(this)
    servePortraits(this)
    serveReports(this)
    serveStorage(this)
    serveGifs(this)
    serveOwnRows(this)
    const forget = database.prepare('DELETE FROM answers WHERE at < ?')
    const forgetOld = () => forget.run(Date.now() - answersKeptMs)
    forgetOld()
    setInterval(forgetOld, dayMs).unref()
  }

  /** Serves an operation that changes something, within a commit and only once for each id that pages send with it. */
  change<A, R>(operation: Served<A, R>, handler: (args: A, who: SignedIn) => R) {
    this.#changing.serve(operation, handler)
  }

  ask<A, R>(operation: Served<A, R>, handler: (args: A, who: SignedIn) => R) {
    this.#asking.serve(operation, handler)
  }

  /** Serves what only those may ask who have signed in. */
  serve<A, R>(operation: Served<A, R>, handler: (args: A, connection: Connection, who: SignedIn) => R | Promise<R>) {
    this.table.serve(operation, (args, connection) => {
      if (!connection.signedIn) throw new CoreError('log in first')
      const { accountId } = connection.signedIn
      this.rates.demand(`${accountId} asks`, requestsAMinute, minuteMs, 'too many requests; slow down')
      return handler(args, connection, connection.signedIn)
    })
  }

  /** Notes what a moderator did. */
  log(communityId: string, actorId: string, entry: Partial<LogEntry>) {
    const empty = { action: '', memberId: '', channelId: '', role: '', number: 0 }
    const id = String(this.rows.latest + 1)
    this.rows.put(officeScope(communityId), logEntry, id, { ...empty, actorId, at: Date.now(), ...entry })
  }

  /** Devices that an account has removed are signed out at once. */
  dismissRemoved(accountId: string, profile: Profile) {
    const active = new Set(activeDevices(profile).map(({ id }) => id))
    for (const connection of this.present) {
      const { signedIn } = connection
      if (signedIn?.accountId !== accountId || active.has(signedIn.deviceId)) continue
      connection.signedIn = undefined
      connection.close()
    }
  }

  /** A page that has gone asks for nothing more. */
  leave(connection: Connection) {
    this.present.delete(connection)
    this.#stopReading(connection)
  }

  /**
   * Has a page told what was just committed; says which answer that will be. Asked only then, since the page may have begun
   * to follow meanwhile: before it does, its first answer has everything.
   */
  hurry({ reader }: Connection) {
    return reader?.hurry() ?? 0
  }

  #stopReading({ reader }: Connection) {
    if (!reader) return
    this.news.leave(reader)
    this.#presence.left(reader)
  }

  #serveNews() {
    this.serve(news, ({ start }, connection, who) => {
      if (start) {
        this.#stopReading(connection)
        connection.reader = this.news.reader(who)
        connection.reader.begin(start.after, start.copies)
        this.#presence.came(connection.reader)
      }
      if (!connection.reader) throw new CoreError('say hello first')
      return connection.reader.next()
    })

    this.serve(hurry, ({ wanted }, connection) => {
      for (const each of wanted) connection.reader?.want(each)
      return this.hurry(connection)
    })
  }

  #servePassedOn() {
    const find = this.database.prepare<[string], { reply: Buffer }>('SELECT reply FROM answers WHERE id = ?')
    const keep = this.database.prepare('INSERT INTO answers (id, reply, at) VALUES (?, ?, ?)')

    this.serve(passOn, async ({ id, operation, args }, connection, who) => {
      if (!this.#changing.serves(operation)) {
        return { reply: this.#asking.answerSync(operation, args, who), answer: 0 }
      }
      this.rates.demand(`${who.accountId} changes`, changesAMinute, minuteMs, 'too many changes; wait a moment')
      demand(isId(id), 'bad id')
      const answerId = `${who.accountId}/${id}`
      const reply = await this.changes
        .make(() => {
          const known = find.get(answerId)
          if (known) return known.reply
          const made = this.#changing.answerSync(operation, args, who)
          if (made[0] !== Action.data) throw new Refused(made)
          keep.run(answerId, made, Date.now())
          return made
        })
        .catch((error) => {
          if (error instanceof Refused) return error.reply
          throw error
        })
      return { reply, answer: this.hurry(connection) }
    })
  }
}
