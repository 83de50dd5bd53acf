/**
 * Operations that change roles and channel overwrites. They send the values before and after the edit, and the node changes
 * only what differs: two people can then edit the same role at once.
 */
import { OverwriteKind } from '../../../src/core_bridge/core'
import { nothing, optional, text, u32 } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { nodeOperation } from '../../protocol/node_operation'

const RoleForm = growing({ name: field(1, text), permissions: field(2, u32), color: field(3, optional(u32)) })

/** Without a `roleId` this creates a role. Returns the role's id. */
export const changeRole = nodeOperation(
  1401,
  'changeRole',
  {
    communityId: field(1, text),
    roleId: field(2, optional(u32)),
    before: field(3, RoleForm),
    after: field(4, RoleForm),
  },
  u32,
)

const Masks = growing({ allow: field(1, u32), deny: field(2, u32) })

export const changeOverwrite = nodeOperation(
  1402,
  'changeOverwrite',
  {
    communityId: field(1, text),
    channelId: field(2, text),
    kind: field(3, OverwriteKind),
    targetId: field(4, text),
    before: field(5, Masks),
    after: field(6, Masks),
  },
  nothing,
)

/** The bits of `after` where it differs from `before`, the present ones elsewhere. */
export const mergedBits = (present: number, before: number, after: number) => {
  const touched = before ^ after
  return (present & ~touched) | (after & touched)
}
