import type { Community } from '../../model/community'
import { member } from '../../model/rows'

/**
 * Whether the account owns a community in which other people are. Bots don't count. It has to be handed over or deleted before
 * the account can be deleted.
 */
export const ownedWithOthers = (community: Community, accountId: string) =>
  community.about?.kind === 'community' &&
  community.isOwner(accountId) &&
  [...community.all(member)].some(([id, { botKind }]) => id !== accountId && botKind === '')
