/** Refusals. They use the catalogue's English texts, so that people read them in their own language. */
import { CoreError, type Refusal } from '../../src/core_bridge/native_core'
import { type Community, isInTimeout, may, type Permission } from '../model/community'
import { inLine } from '../model/names'
import { member } from '../model/rows'
import { hasMoved } from '../protocol/moving_operations'
import type { SignedIn } from './connection'

export const refuse = (message: Refusal): never => {
  throw new CoreError(message)
}

const noPermission = "You don't have the permission for that."
export const noChannel = 'That channel no longer exists.'
export const inTimeout = "You're in a timeout in this community and can't write or react until it ends."

export const demand = (allowed: boolean, otherwise: Refusal = noPermission) => {
  if (!allowed) refuse(otherwise)
}

interface Known {
  find(communityId: string): Community | undefined
  goneTo(communityId: string): string
}

/** A community that the person is in, and that this node keeps. */
export const ownCommunity = (communities: Known, communityId: string, { accountId }: Pick<SignedIn, 'accountId'>) => {
  const community = communities.find(communityId)
  // another device of the account may have come after it already
  if (!community?.get(member, accountId))
    return refuse(communities.goneTo(communityId) ? hasMoved : 'unknown community')
  demand(!community.about?.keptBy, hasMoved)
  return community
}

/** The same, for somebody with a permission there. */
export const managed = (communities: Known, communityId: string, who: SignedIn, permission: Permission) => {
  const community = ownCommunity(communities, communityId, who)
  demand(may(community, who.accountId, permission))
  return community
}

/** Whoever began a conversation owns nothing in it. */
export const demandOwner = (community: Community, { accountId }: SignedIn, otherwise: Refusal) =>
  demand(community.about?.kind === 'community' && community.isOwner(accountId), otherwise)

/** Somebody in a timeout writes nothing that others see: no names, topics or pictures either. */
export const demandVoice = (community: Community, { accountId }: Pick<SignedIn, 'accountId'>) =>
  demand(!isInTimeout(community, accountId, Date.now()), inTimeout)

/** A name as it may stand among other texts, within its length. */
export const checkedName = (name: string, most: number, refusal: Refusal) => {
  const trimmed = inLine(name).trim()
  demand(trimmed !== '' && trimmed.length <= most, refusal)
  return trimmed
}
