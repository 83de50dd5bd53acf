/** Newer versions of the application, as a home node tells of them. */
import { text } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { nodeOperation } from '../../protocol/node_operation'

/** The version that the node runs, what is new in it, and where people get it; empty where nobody has said. */
export const findRelease = nodeOperation(
  1901,
  'findRelease',
  {},
  growing({ version: field(1, text), notes: field(2, text), place: field(3, text) }),
)

const versionPattern = /^\d{1,6}(\.\d{1,6}){0,3}$/

export const isNewer = (version: string, than: string) =>
  versionPattern.test(version) && version.localeCompare(than, 'en', { numeric: true }) > 0
