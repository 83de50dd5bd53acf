/**
 * Changes of roles and overwrites tell how something was and how it shall be: only what differs is changed, so that two
 * people can work on the same one.
 */
import { OverwriteKind } from '../../../src/core_bridge/core'
import { nothing, optional, text, u32 } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { nodeOperation } from '../../protocol/node_operation'

const RoleForm = growing({ name: field(1, text), permissions: field(2, u32), color: field(3, optional(u32)) })

/** A role that hasn't been before is a new one; the answer is its id. */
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
