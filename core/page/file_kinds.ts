/** Tells what kind of file it is by the ending of its name. */
import type { FileKind } from '../../src/core_bridge/core'

const endings: readonly (readonly [kind: FileKind, endings: string])[] = [
  ['image', 'png jpg jpeg gif webp avif bmp svg heic tif tiff'],
  ['video', 'mp4 webm mkv mov avi m4v'],
  ['audio', 'mp3 ogg opus wav flac m4a aac'],
  ['pdf', 'pdf'],
  ['text', 'txt md log csv json xml yml yaml ini rtf doc docx odt'],
  ['archive', 'zip gz tgz tar 7z rar xz bz2 zst'],
]
const kinds = new Map(endings.flatMap(([kind, all]) => all.split(' ').map((ending) => [ending, kind] as const)))

export const fileKindOf = (name: string): FileKind => {
  // Only what follows the last dot counts, in any case: "a.tar.GZ" gives "gz" and so 'archive'. A
  // name with no such ending, or with one that isn't in the table, becomes 'file'.
  const ending = /\.([a-z0-9]+)$/i.exec(name)?.[1]?.toLowerCase() ?? ''
  return kinds.get(ending) ?? 'file'
}
