/** Roles and permissions as the page works them out from its copy. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { ChannelRight, type Community, channelRights, mayManageChannel, rankOf } from '../../model/community'
import { channel, member, type Overwrite, role } from '../../model/rows'
import { forwardToCommunity } from '../../page/forward'
import { nameIn } from '../../page/records/people'
import type { Session } from '../../page/session'

/** As the permission editor names them, in its order. */
const inText = {
  view: ChannelRight.view,
  send: ChannelRight.send,
  react: ChannelRight.react,
  attach: ChannelRight.attach,
  mention_everyone: ChannelRight.mentionEveryone,
  manage_messages: ChannelRight.manageMessages,
}
const { view, ...written } = inText
const inVoice = {
  view,
  connect: ChannelRight.connect,
  speak: ChannelRight.speak,
  share: ChannelRight.share,
  soundboard: ChannelRight.soundboard,
  ...written,
}

const overwriteView = (session: Session, community: Community, { kind, targetId, allow, deny }: Overwrite) => {
  const known = kind === 'role' ? community.get(role, targetId) : undefined
  const rank = known?.rank ?? rankOf(community, targetId)
  return {
    kind,
    targetId,
    name: known?.name ?? nameIn(community, targetId),
    color: known?.color,
    allow,
    deny,
    editable: rank < rankOf(community, session.me),
  }
}

export const serveRoles = (table: OperationTable<Session>) => {
  forwardToCommunity(table, core.saveRole, core.setChannelOverwrite)

  table.serve(core.channelPerms, ({ isVoice }) =>
    Object.entries(isVoice ? inVoice : inText).map(([name, bit]) => ({ name, bit })),
  )

  table.serve(core.channelOverwrites, ({ communityId, channelId }, session) => {
    const { community } = session.channel(communityId, channelId)
    const saved = community.get(channel, channelId)?.overwrites ?? []
    const has = (kind: core.OverwriteKind, id: string) => saved.some((one) => one.kind === kind && one.targetId === id)
    const without = (kind: core.OverwriteKind, ids: Iterable<string>) =>
      [...ids]
        .filter((id) => !has(kind, id))
        .map((targetId) => overwriteView(session, community, { kind, targetId, allow: 0, deny: 0 }))
    const mayManage = mayManageChannel(community, channelId, session.me)
    return {
      overwrites: saved.map((one) => overwriteView(session, community, one)),
      otherRoles: without('role', community.all(role).keys()),
      otherMembers: without('member', community.all(member).keys()),
      waitsForUpdates: false,
      editableMask: mayManage ? channelRights(community, channelId, session.me) : 0,
      shareEnabled: true,
      soundboardEnabled: true,
    }
  })

  table.serve(core.effectivePerms, ({ communityId, channelId, userId }, session) => {
    const { community } = session.channel(communityId, channelId)
    return {
      ownerName: nameIn(community, userId),
      bits: channelRights(community, channelId, userId),
      isOwner: community.isOwner(userId),
    }
  })
}
