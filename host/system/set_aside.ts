/** Moves data of an older format, which this version can't read, into a folder of its own. Nothing is deleted. */
import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'

/** SQLite has up to three files for one database. */
export const databaseFiles = (name: string) => [name, `${name}-wal`, `${name}-shm`]

/** Returns the folder with the moved files. */
export const setAside = (directory: string, names: readonly string[]) => {
  let folder = join(directory, 'earlier')
  for (let number = 2; existsSync(folder); number++) folder = join(directory, `earlier-${number}`)
  mkdirSync(folder, { mode: 0o700 })
  for (const name of names) if (existsSync(join(directory, name))) renameSync(join(directory, name), join(folder, name))
  console.log(`Velwyn keeps its data in a new form. What was there before lies in ${folder}.`)
  return folder
}
