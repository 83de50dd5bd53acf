/** How pages learn from their home node that there is a newer version of the application. */
import { text } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { nodeOperation } from '../../protocol/node_operation'

/**
 * The node's version, what is new in it, and where people get it. The last two are empty if the node's operator hasn't set
 * them.
 */
export const findRelease = nodeOperation(
  1901,
  'findRelease',
  {},
  growing({ version: field(1, text), notes: field(2, text), place: field(3, text) }),
)

const versionPattern = /^\d{1,6}(\.\d{1,6}){0,3}$/

export const isNewer = (version: string, than: string) =>
  versionPattern.test(version) && version.localeCompare(than, 'en', { numeric: true }) > 0
