/** Serves roles and permissions, which the page works out from its copy. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import {
  ChannelRight,
  type Community,
  channelRights,
  lostThrough,
  mayManageChannel,
  mayOverwrite,
  overwriteFor,
  permissionBits,
  withOverwrite,
} from '../../model/community'
import { nameIn } from '../../model/names'
import { channel, member, type Overwrite, role } from '../../model/rows'
import type { Session } from '../../page/session'
import { verdict } from '../../page/verdicts'
import { changeOverwrite, changeRole } from './model'

/** The rights in a text channel, by the names of the permission editor and in its order. */
const inText = {
  view: ChannelRight.view,
  send: ChannelRight.send,
  react: ChannelRight.react,
  attach: ChannelRight.attach,
  mention_everyone: ChannelRight.mentionEveryone,
  manage_messages: ChannelRight.manageMessages,
}
/**
 * Taken out so that the voice list can start with `view` and put the voice rights before the other
 * text ones: `core.channelPerms` sends the entries in the order of their keys.
 */
const { view, ...written } = inText
const inVoice = {
  view,
  connect: ChannelRight.connect,
  speak: ChannelRight.speak,
  share: ChannelRight.share,
  soundboard: ChannelRight.soundboard,
  ...written,
}

/** The rights that the user would lose if they were denied to a role. */
const reliedOn = (
  community: Community,
  channelId: string,
  userId: string,
  { kind, targetId, allow, deny }: Overwrite,
) => {
  const row = community.get(channel, channelId)
  // Only a role's overwrite is tried out. For a single member, or a channel that `community`
  // doesn't have, the answer is 0.
  if (!row || kind !== 'role') return 0
  return Object.values(ChannelRight)
    .filter((bit) => {
      // Each right is denied by itself, on top of what the overwrite holds: with allow 0b011 and
      // deny 0b100, trying 0b001 gives allow 0b010 and deny 0b101. The node refuses changes by the
      // same `lostThrough`, so the editor knows beforehand which denials would fail.
      const denied = withOverwrite(row, { kind, targetId, allow: allow & ~bit, deny: deny | bit })
      return lostThrough(community, channelId, userId, denied) !== 0
    })
    .reduce((bits, bit) => bits | bit, 0)
}

const overwriteView = (session: Session, community: Community, channelId: string, overwrite: Overwrite) => {
  const { kind, targetId, allow, deny } = overwrite
  // Members have no colour here, and their names come from `nameIn`, as for a role that is gone.
  const existing = kind === 'role' ? community.get(role, targetId) : undefined
  return {
    kind,
    targetId,
    name: existing?.name ?? nameIn(community, targetId),
    color: existing?.color,
    allow,
    deny,
    editable: mayOverwrite(community, session.me, overwrite),
    reliedOn: reliedOn(community, channelId, session.me, overwrite),
  }
}

/**
 * At a node that was restored from a backup, only rights that were taken away are taken away again, unless somebody has given
 * them back since.
 */
const overwriting = verdict(changeOverwrite, {
  // Names just what the edit takes away, the newly denied bits and those no longer allowed: from
  // allow 0b11, deny 0 to allow 0b01, deny 0b100 the text ends in `4 2`.
  about: ({ channelId, kind, targetId, before, after }) =>
    `overwrite ${channelId} ${kind} ${targetId} ${after.deny & ~before.deny} ${before.allow & ~after.allow}`,
  repeatAfterRestore: (args, community) => {
    const { channelId, before, after } = args
    const row = community.get(channel, channelId)
    const present = row && overwriteFor(row, args)
    if (!present) return undefined
    // Drops an allowed bit only if the edit dropped it and it's still absent. With before 0b11 and
    // after 0b01, a present 0b01 gives 0b01 again, but a present 0b11 gives 0b11: nothing to
    // repeat.
    const allow = before.allow & (after.allow | present.allow)
    const deny = before.deny | (after.deny & present.deny)
    // `before` stays as it was, so the node's `mergedBits` touches just the bits taken away. What
    // the edit had given isn't given again.
    return allow === before.allow && deny === before.deny ? undefined : { ...args, after: { allow, deny } }
  },
})

const changingRole = verdict(changeRole, {
  about: ({ roleId, before, after }) => `role ${roleId} ${before.permissions & ~after.permissions}`,
  repeatAfterRestore: (args, community) => {
    const { roleId, before, after } = args
    // The making of a role isn't repeated, nor a change of one that is gone.
    const present = roleId === undefined ? undefined : community.get(role, String(roleId))
    if (!present) return undefined
    const permissions = before.permissions & (after.permissions | present.permissions)
    // Name and colour are those of `before`, so the node sees no difference in them and keeps its
    // own.
    return permissions === before.permissions ? undefined : { ...args, after: { ...before, permissions } }
  },
})

export const serveRoles = (table: OperationTable<Session>) => {
  table.serve(core.saveRole, ({ communityId, roleId, name, perms, color }, session) => {
    const { community } = session.community(communityId)
    const existing = roleId === undefined ? undefined : community.get(role, String(roleId))
    // What this page's copy says, which may be older than what the node has. The node compares it
    // with `after` and leaves alone what this user didn't touch.
    const before = existing ?? { name: '', permissions: 0 }
    const after = { name, permissions: permissionBits(perms), color }
    return changingRole({ communityId, roleId, before, after }, session)
  })

  table.serve(core.setChannelOverwrite, ({ communityId, channelId, kind, targetId, allow, deny }, session) => {
    const { community } = session.channel(communityId, channelId)
    const row = community.get(channel, channelId)
    const before = row ? overwriteFor(row, { kind, targetId }) : { allow: 0, deny: 0 }
    return overwriting({ communityId, channelId, kind, targetId, before, after: { allow, deny } }, session)
  })

  table.serve(core.channelPerms, ({ isVoice }) =>
    Object.entries(isVoice ? inVoice : inText).map(([name, bit]) => ({ name, bit })),
  )

  table.serve(core.channelOverwrites, ({ communityId, channelId }, session) => {
    const { community } = session.channel(communityId, channelId)
    const saved = community.get(channel, channelId)?.overwrites ?? []
    const has = (kind: core.OverwriteKind, id: string) => saved.some((one) => one.kind === kind && one.targetId === id)
    // Whoever has no saved overwrite is listed with empty masks, so the editor can begin one and
    // already knows `editable` and `reliedOn`.
    const without = (kind: core.OverwriteKind, ids: Iterable<string>) =>
      [...ids]
        .filter((id) => !has(kind, id))
        .map((targetId) => overwriteView(session, community, channelId, { kind, targetId, allow: 0, deny: 0 }))
    // Even a manager edits only rights they have in this channel themselves; the node demands the
    // same of each changed bit.
    const mayManage = mayManageChannel(community, channelId, session.me)
    return {
      overwrites: saved.map((one) => overwriteView(session, community, channelId, one)),
      otherRoles: without('role', community.all(role).keys()),
      otherMembers: without('member', community.all(member).keys()).sort((a, b) => a.name.localeCompare(b.name)),
      editableMask: mayManage ? channelRights(community, channelId, session.me) : 0,
      // the same in every channel
      waitsForUpdates: false,
      shareEnabled: true,
      soundboardEnabled: true,
    }
  })

  table.serve(core.effectivePerms, ({ communityId, channelId, userId }, session) => {
    const { community } = session.channel(communityId, channelId)
    return {
      bits: channelRights(community, channelId, userId),
      isOwner: community.isOwner(userId),
      ownerName: nameIn(community, userId), // shown only if `isOwner`
    }
  })
}
