/** The rows and operations that only conversations have. */
import { DeclineReason } from '../../../src/core_bridge/core'
import { list, nothing, text } from '../../../src/core_bridge/wire'
import type { Community } from '../../model/community'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'
import { activeDevices, type Device } from '../../model/profile'
import { profile } from '../../model/rows'
import { SealedTo } from '../../model/sealed_to'
import { nodeOperation } from '../../protocol/node_operation'

/**
 * Somebody was invited but won't come: a bot, or a person whose account was deleted. The row has their id. The reason is empty
 * if a bot just isn't running.
 */
export const declined = kind(30, 'community', growing({ reason: field(1, DeclineReason) }))

/** The name of a group, sealed for the devices of one person, whose id the row has. */
export const GroupName = SealedTo
export type GroupName = SealedTo
export const groupName = kind(28, 'community', GroupName)

/**
 * The devices for which a person still needs a group's name. If one lacks it, these are all, since one row has the name for all
 * of them.
 */
export const devicesLackingName = (community: Community, accountId: string): readonly Device[] => {
  const row = community.get(profile, accountId)
  const devices = row ? activeDevices(row.profile) : []
  const havingIt = new Set(community.get(groupName, accountId)?.boxes.map(({ holder }) => holder))
  return devices.some(({ id }) => !havingIt.has(id)) ? devices : []
}

/** Stores a group's name for its people, each sealed for their own devices. */
export const shareGroupName = nodeOperation(
  1029,
  'shareGroupName',
  {
    conversationId: field(1, text),
    names: field(2, list(growing({ accountId: field(1, text), name: field(2, GroupName) }))),
  },
  nothing,
)
