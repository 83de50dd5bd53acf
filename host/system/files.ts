/**
 * Reads and writes files of the data directory. Files are replaced completely or not at all, and only their owner can read
 * them.
 */
import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, rmSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'

const hasContent = (path: string, content: Buffer) => {
  try {
    return readFileSync(path).equals(content)
  } catch {
    return false
  }
}

export const replaceFile = (path: string, content: Uint8Array | string) => {
  const whole = Buffer.from(content)
  // an unchanged file isn't written, so that this works on a full disk too
  if (hasContent(path, whole)) return
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  const newPath = `${path}.new`
  const file = openSync(newPath, 'w', 0o600)
  try {
    for (let at = 0; at < whole.length; ) at += writeSync(file, whole, at)
    fsyncSync(file)
  } catch (error) {
    rmSync(newPath, { force: true })
    throw error
  } finally {
    closeSync(file)
  }
  renameSync(newPath, path)
}

export const readFileIfThere = (path: string) => {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return undefined
  }
}
