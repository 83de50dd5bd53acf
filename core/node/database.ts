/** The home node's SQLite file. What is committed is on the disk. */
import { join } from 'node:path'
import type Database from 'better-sqlite3'
import { openPrivately } from '../../host/system/private_database'
import { databaseFiles, setAside } from '../../host/system/set_aside'
import { StartProblem } from '../../host/system/start_problem'
import { isSearched, SearchIndex } from './search_index'

interface WrittenRow {
  readonly number: number
  readonly scopeId: string
  readonly scopeNumber: number
  readonly kind: number
  readonly value: Uint8Array | null
}

/**
 * Creates the search index, and adds everything that was written in open channels before. With "secure-delete" it overwrites
 * deleted words.
 */
const indexWords = (database: NodeDatabase) => {
  database.exec(`CREATE VIRTUAL TABLE words
    USING fts5 (channel, text, content = '', columnsize = 0, tokenize = 'ascii', prefix = '1 2 3');
    INSERT INTO words (words, rank) VALUES ('secure-delete', 1)`)
  const index = new SearchIndex(database)
  const next = database.prepare<[number], WrittenRow>(
    `SELECT rows.rowid AS number, scopes.id AS scopeId, scope AS scopeNumber, kind, value
     FROM rows JOIN scopes ON scope = scopes.number
     WHERE rows.rowid > ? ORDER BY rows.rowid LIMIT 1000`,
  )
  for (let rows = next.all(0); rows.length > 0; rows = next.all(rows.at(-1)?.number ?? 0)) {
    for (const { number, scopeId, scopeNumber, kind, value } of rows) {
      if (isSearched(scopeId, kind)) index.change(number, scopeNumber, undefined, value)
    }
  }
}

/** Each step brings a file from one version of its schema to the next. The first one creates the tables. */
const steps: readonly (string | ((database: NodeDatabase) => void))[] = [
  `CREATE TABLE accounts (id TEXT PRIMARY KEY, profile BLOB NOT NULL) WITHOUT ROWID;
  CREATE TABLE scopes (number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE);
  CREATE TABLE rows (
    scope INTEGER NOT NULL,
    kind INTEGER NOT NULL,
    id TEXT NOT NULL,
    value BLOB,
    sealed_with TEXT,
    born INTEGER NOT NULL,
    changed INTEGER NOT NULL,
    UNIQUE (scope, kind, id)
  );
  CREATE INDEX rows_by_birth ON rows (scope, born);
  CREATE INDEX rows_by_change ON rows (scope, changed);
  CREATE TABLE latest (change INTEGER NOT NULL);
  INSERT INTO latest VALUES (0);
  CREATE TABLE answers (id TEXT PRIMARY KEY, reply BLOB NOT NULL, at INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE files (
    number INTEGER PRIMARY KEY,
    id TEXT NOT NULL,
    community TEXT NOT NULL,
    channel TEXT NOT NULL,
    account TEXT NOT NULL,
    belongs_to TEXT NOT NULL,
    size INTEGER NOT NULL,
    stored INTEGER NOT NULL,
    content BLOB NOT NULL,
    UNIQUE (community, id)
  );
  CREATE INDEX files_by_place ON files (community, channel, belongs_to, size);
  CREATE TABLE storage (
    community TEXT PRIMARY KEY,
    oldest_first INTEGER NOT NULL,
    keep_days INTEGER NOT NULL
  ) WITHOUT ROWID;`,
  // two earlier forms of the search index; the next step replaces them
  '',
  '',
  (database) => {
    database.exec('DROP TABLE IF EXISTS words')
    indexWords(database)
  },
]

/** Files with a lower version contain rows that no version reads any more. From here on every later version can read them. */
const firstVersion = 200

export type NodeDatabase = Database.Database

const databaseFile = 'node.db'

export const openDatabase = (directory: string): NodeDatabase => {
  const database = openPrivately(join(directory, databaseFile))
  const version = database.pragma('user_version', { simple: true }) as number
  if (version > 0 && version < firstVersion) {
    database.close()
    setAside(directory, databaseFiles(databaseFile))
    return openDatabase(directory)
  }
  database.pragma('journal_mode = WAL')
  database.pragma('synchronous = FULL')
  // overwrites what people delete, which would otherwise stay in free pages of the file
  database.pragma('secure_delete = ON')
  const stepsDone = Math.max(0, version - firstVersion)
  if (stepsDone > steps.length) {
    throw new StartProblem(`The data in ${directory} was written by a newer version of Velwyn. Update this one first.`)
  }
  database.transaction(() => {
    for (const step of steps.slice(stepsDone)) {
      if (typeof step === 'string') database.exec(step)
      else step(database)
    }
    database.pragma(`user_version = ${firstVersion + steps.length}`)
  })()
  return database
}
