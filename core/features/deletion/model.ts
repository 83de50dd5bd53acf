import type { Community } from '../../model/community'
import { member } from '../../model/rows'

/** Whoever has such a community hands it over before they go; bots keep nobody company. */
export const ownedWithOthers = (community: Community, accountId: string) =>
  community.about?.kind === 'community' &&
  community.isOwner(accountId) &&
  [...community.all(member)].some(([id, { botKind }]) => id !== accountId && botKind === '')
