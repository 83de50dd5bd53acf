/** Limits and small checks that screens ask for while they are drawn. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { longestText } from '../../model/rows'
import { mostFileBytes } from '../../page/attaching'
import { fileKindOf } from '../../page/file_kinds'
import { mostFiles } from '../../page/records/attached'
import type { Session } from '../../page/session'

/** An address as it stands in a text, without the sign that ends the sentence. */
const link = /https?:\/\/[^\s<>"]+[^\s<>".,;:!?)\]}'*_]/i

export const serveLimits = (table: OperationTable<Session>) => {
  table.serve(core.maxMessageLength, () => longestText)
  table.serve(core.maxFiles, () => mostFiles)
  table.serve(core.maxFileBytes, () => mostFileBytes)
  table.serve(core.maxTopic, () => 1024)
  table.serve(core.maxNickname, () => 32)
  table.serve(core.maxCategoryName, () => 40)
  table.serve(core.maxEmojiName, () => 32)
  table.serve(core.timeoutChoices, () => [60, 300, 600, 3600, 86_400, 604_800])
  table.serve(core.findLink, ({ text }) => link.exec(text)?.[0])
  table.serve(core.fileKind, ({ fileName }) => fileKindOf(fileName))
}
