/** SQLite files of which nobody reads anything but their owner, whoever made the folder they lie in. */
import { chmodSync, closeSync, existsSync, openSync } from 'node:fs'
import Database from 'better-sqlite3'
import { databaseFiles } from './set_aside'

export const openPrivately = (path: string, options?: Database.Options) => {
  // the library would make it readable for all; what it puts beside it gets the same mode
  if (!existsSync(path)) closeSync(openSync(path, 'a', 0o600))
  for (const file of databaseFiles(path)) if (existsSync(file)) chmodSync(file, 0o600)
  return new Database(path, options)
}
