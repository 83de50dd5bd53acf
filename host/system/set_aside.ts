/** Data in a form that isn't read any more goes aside, whole: nothing of it is deleted. */
import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'

/** A database lies in up to three files. */
export const databaseFiles = (name: string) => [name, `${name}-wal`, `${name}-shm`]

/** Answers the folder in which the files lie now. */
export const setAside = (directory: string, names: readonly string[]) => {
  let folder = join(directory, 'earlier')
  for (let number = 2; existsSync(folder); number++) folder = join(directory, `earlier-${number}`)
  mkdirSync(folder, { mode: 0o700 })
  for (const name of names) if (existsSync(join(directory, name))) renameSync(join(directory, name), join(folder, name))
  console.log(`Velwyn keeps its data in a new form. What was there before lies in ${folder}.`)
  return folder
}
