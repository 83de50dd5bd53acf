/** Names of files that come from others: made safe to show and to store, and what they say about opening. */

/** Characters that no path may have somewhere, and those that turn the direction in which a name is read. */
const refused = /[\p{Cc}<>:"/\\|?*\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu
/** Windows takes these for devices, whatever follows the first dot. */
const devices = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i
/** What every file system takes, with room for a number. */
const mostBytes = 200

const utf8 = new TextEncoder()

export const splitFileName = (name: string) => {
  const dot = name.lastIndexOf('.')
  return dot > 0 ? { stem: name.slice(0, dot), ending: name.slice(dot) } : { stem: name, ending: '' }
}

export const safeFileName = (name: string) => {
  const last = name.split(/[/\\]/).at(-1) ?? ''
  const clean = last
    .replace(refused, '')
    .replace(/^[\s.]+|[\s.]+$/g, '')
    .replace(devices, '$1_')
  const { stem, ending } = splitFileName(clean)
  const kept = [...stem]
  const shortEnding = ending.length > 20 ? '' : ending
  while (utf8.encode(kept.join('') + shortEnding).length > mostBytes) kept.pop()
  return kept.join('').trimEnd() + shortEnding || 'file'
}

/** Viewers show these. Whatever a program could run, or follow into the web, is for the person to save and judge. */
const harmless = new Set(
  [
    ['png', 'jpg', 'jpeg', 'gif', 'webp', 'avif', 'bmp', 'heic', 'tif', 'tiff'],
    ['mp4', 'webm', 'mkv', 'mov', 'avi', 'm4v', 'mp3', 'ogg', 'opus', 'wav', 'flac', 'm4a', 'aac'],
    ['pdf', 'txt', 'md', 'log', 'csv'],
  ].flat(),
)

export const isHarmlessToOpen = (name: string) =>
  harmless.has(splitFileName(safeFileName(name)).ending.slice(1).toLowerCase())
