/** The home node's SQLite file. What is committed is on the disk. */
import { join } from 'node:path'
import Database from 'better-sqlite3'

const schemaVersion = 1

const schema = `
  CREATE TABLE accounts (
    id TEXT PRIMARY KEY,
    profile BLOB NOT NULL,
    number INTEGER NOT NULL,
    seen INTEGER NOT NULL
  ) WITHOUT ROWID;
`

export type NodeDatabase = Database.Database

export const openDatabase = (directory: string): NodeDatabase => {
  const database = new Database(join(directory, 'node.db'))
  database.pragma('journal_mode = WAL')
  database.pragma('synchronous = FULL')
  const version = database.pragma('user_version', { simple: true }) as number
  if (version > schemaVersion) throw new Error(`the data in ${directory} was written by a newer node`)
  if (version === 0) {
    database.transaction(() => {
      database.exec(schema)
      database.pragma(`user_version = ${schemaVersion}`)
    })()
  }
  return database
}
