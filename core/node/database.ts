/** The home node's SQLite file. What is committed is on the disk. */
import { join } from 'node:path'
import type Database from 'better-sqlite3'
import { openPrivately } from '../../host/system/private_database'
import { databaseFiles, setAside } from '../../host/system/set_aside'
import { StartProblem } from '../../host/system/start_problem'

/** What brings a file from each version of its schema to the next; the first makes an empty one. */
const steps = [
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
]

/** Files with lower numbers hold rows that nobody reads any more. From here on every version reads what is there. */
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
  // what people delete doesn't stay in free pages
  database.pragma('secure_delete = ON')
  const taken = Math.max(0, version - firstVersion)
  if (taken > steps.length) {
    throw new StartProblem(`The data in ${directory} was written by a newer version of Velwyn. Update this one first.`)
  }
  database.transaction(() => {
    for (const step of steps.slice(taken)) database.exec(step)
    database.pragma(`user_version = ${firstVersion + steps.length}`)
  })()
  return database
}
