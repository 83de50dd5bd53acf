/** Limits and small checks that screens ask for while they are drawn. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../session'
import { longestText } from './sending'

/** An address as it stands in a text, without the sign that ends the sentence. */
const link = /https?:\/\/[^\s<>"]+[^\s<>".,;:!?)\]}'*_]/i

const kinds: Readonly<Record<string, readonly string[]>> = {
  image: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'avif', 'bmp', 'svg', 'heic', 'tif', 'tiff'],
  video: ['mp4', 'webm', 'mkv', 'mov', 'avi', 'm4v'],
  audio: ['mp3', 'ogg', 'opus', 'wav', 'flac', 'm4a', 'aac'],
  pdf: ['pdf'],
  text: ['txt', 'md', 'log', 'csv', 'json', 'xml', 'yml', 'yaml', 'ini', 'rtf', 'doc', 'docx', 'odt'],
  archive: ['zip', 'gz', 'tgz', 'tar', '7z', 'rar', 'xz', 'bz2', 'zst'],
}

export const serveLimits = (table: OperationTable<Session>) => {
  table.serve(core.maxMessageLength, () => longestText)
  table.serve(core.maxFiles, () => 5)
  table.serve(core.maxFileBytes, () => 5 * 1024 * 1024)
  table.serve(core.maxTopic, () => 1024)
  table.serve(core.maxNickname, () => 32)
  table.serve(core.maxCategoryName, () => 40)
  table.serve(core.maxEmojiName, () => 32)
  table.serve(core.timeoutChoices, () => [60, 300, 600, 3600, 86_400, 604_800])
  table.serve(core.findLink, ({ text }) => link.exec(text)?.[0])
  table.serve(core.fileKind, ({ fileName }) => {
    const ending = /\.([a-z0-9]+)$/i.exec(fileName)?.[1]?.toLowerCase() ?? ''
    return Object.keys(kinds).find((kind) => kinds[kind]?.includes(ending)) ?? 'file'
  })
}
