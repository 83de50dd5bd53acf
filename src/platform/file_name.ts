/** Names of files from other people: makes them safe to show and to store, and tells which files can be opened without harm. */

/**
 * Characters that some system forbids in file names, and those that change the direction of writing and so can hide a file's
 * real ending.
 */
const unsafeCharacters = /[\p{Cc}<>:"/\\|?*\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu
/** On Windows these names stand for devices, whatever follows after the first dot. */
const windowsDevices = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i
/** Every file system allows this length, with room for a number such as " (2)". */
const mostBytes = 200
/** What follows the last dot is dropped if it is longer than this: no program knows such an ending. */
const longestEnding = 20

const utf8 = new TextEncoder()

export const splitFileName = (name: string) => {
  const dot = name.lastIndexOf('.')
  return dot > 0 ? { stem: name.slice(0, dot), ending: name.slice(dot) } : { stem: name, ending: '' }
}

export const safeFileName = (name: string) => {
  const last = name.split(/[/\\]/).at(-1) ?? ''
  const clean = last
    .replace(unsafeCharacters, '')
    .replace(/^[\s.]+|[\s.]+$/g, '')
    .replace(windowsDevices, '$1_')
  const { stem, ending } = splitFileName(clean)
  const characters = [...stem]
  const shortEnding = ending.length > longestEnding ? '' : ending
  while (utf8.encode(characters.join('') + shortEnding).length > mostBytes) characters.pop()
  return characters.join('').trimEnd() + shortEnding || 'file'
}

/**
 * Endings of files that programs only show. All others could be run or load something from the web, so the person has to save
 * them first.
 */
const harmless = new Set(
  [
    ['png', 'jpg', 'jpeg', 'gif', 'webp', 'avif', 'bmp', 'heic', 'tif', 'tiff'],
    ['mp4', 'webm', 'mkv', 'mov', 'avi', 'm4v', 'mp3', 'ogg', 'opus', 'wav', 'flac', 'm4a', 'aac'],
    ['pdf', 'txt', 'md', 'log', 'csv'],
  ].flat(),
)

export const isHarmlessToOpen = (name: string) =>
  harmless.has(splitFileName(safeFileName(name)).ending.slice(1).toLowerCase())
