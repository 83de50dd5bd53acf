/** Exports the user's data to an archive file. */
import { asyncOperation, syncOperation } from '../operations'
import { oneOf, record, text, u32, type Value } from '../wire'

export const ExportProgress = record('ExportProgress', {
  done: u32, // items written so far
  total: u32, // items in all; 0: unknown
  stage: oneOf('preparing', 'files', 'writing'),
})
export type ExportProgress = Value<typeof ExportProgress>

/** Returns the number of exported messages. */
export const exportData = asyncOperation(91, { filePath: text }, u32)
export const exportProgress = syncOperation(92, {}, ExportProgress)
