/** Opens SQLite files that only their owner can read, whatever folder they are in. */
import { chmodSync, closeSync, existsSync, openSync } from 'node:fs'
import Database from 'better-sqlite3'
import { databaseFiles } from './set_aside'

export const openPrivately = (path: string, options?: Database.Options) => {
  // SQLite would create the file readable for everybody. The files that it creates beside it get the same mode.
  if (!existsSync(path)) closeSync(openSync(path, 'a', 0o600))
  for (const file of databaseFiles(path)) if (existsSync(file)) chmodSync(file, 0o600)
  return new Database(path, options)
}
