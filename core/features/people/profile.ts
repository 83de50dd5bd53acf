/** Serves a person's card: what they say about themselves, and what they are in the community where the card was opened. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { mayActOn } from '../../model/community'
import { shownName } from '../../model/names'
import { longestAbout } from '../../model/profile'
import { chosenStatus, member } from '../../model/rows'
import { rolesOf } from '../../page/records/people'
import type { CommunityPlace, Session } from '../../page/session'
import { friend } from '../friends/model'
import { verificationOf } from '../verification/page'
import { acquaintance, addressOf } from './finding'

/** What a person is in a community; undefined if they aren't a member. */
const standingIn = ({ community }: CommunityPlace, session: Session, userId: string) => {
  // Members are looked up by their row, so somebody who has left has no standing, even if their
  // profile is still known here.
  const row = community.get(member, userId)
  // A direct conversation counts as no standing too, also for the people in it, so their card
  // keeps the values of `noStanding`.
  if (!row || community.about?.kind === 'direct') return undefined
  // Only the kind `community` adds `nickname` and `canSetNickname`. For other kinds the keys have
  // to be missing rather than undefined, since an undefined value would overwrite the default when
  // `profileView` spreads this object. An empty nickname stays empty.
  return {
    joinedAt: session.toPageTime(community.id, row.joinedAt),
    isOwner: community.isOwner(userId),
    roles: rolesOf(community, userId).map(({ name, color }) => ({ name, color })),
    ...(community.about?.kind === 'community' && {
      nickname: row.nickname && shownName(row.nickname, userId),
      canSetNickname: userId === session.me || mayActOn(community, session.me, userId, 'manageRoles'),
    }),
  }
}

/**
 * Fills the fields of a card that is opened outside a community.
 */
const noStanding = { joinedAt: 0, isOwner: false, roles: [], nickname: '', canSetNickname: false }

const profileView = async (
  session: Session,
  userId: string,
  communityId: string | undefined,
): Promise<core.ProfileView> => {
  const { me, home, account } = session
  const isSelf = userId === me
  const { known, isBot } = isSelf
    ? { known: { profile: account.ownProfile }, isBot: false }
    : acquaintance(session, userId)
  const { profile } = known
  // `nodeOf` is asked first, so an id for which the session has no node gives a card without a
  // standing.
  const place = communityId !== undefined && session.nodeOf(communityId) ? session.community(communityId) : undefined
  // The order of the spreads matters: the defaults come first, and the standing overwrites those
  // that it has.
  return {
    ...noStanding,
    ...(place && standingIn(place, session, userId)),
    id: userId,
    name: shownName(profile.name, userId),
    // bots can't be friends
    address: isBot ? '' : addressOf(userId, profile),
    about: profile.about,
    color: profile.color,
    hasBanner: profile.banner !== '',
    // only the user's own card shows this status
    status: home.copy.accountRows.get(chosenStatus, '')?.status ?? 'online',
    accountCreatedAt: profile.createdAt,
    relation: session.isBlocked(userId) ? 'blocked' : (home.copy.accountRows.get(friend, userId)?.relation ?? 'none'),
    isSelf,
    verification: isSelf ? 'no' : await verificationOf(session, userId, profile.accountKey),
  }
}

export const serveProfiles = (table: OperationTable<Session>) => {
  table.serve(core.profile, ({ userId, communityId }, session) => profileView(session, userId, communityId))

  table.serve(core.bannerPicture, ({ userId }, { portraits }) => portraits.of(userId, 'banner'))

  // There are three cases. With `hasBanner` and no picture, only the text and colour change. With
  // a picture, that becomes the banner. With neither, `choose` gets undefined, as when an avatar
  // is removed.
  table.serve(core.setProfile, async ({ about, color, banner, hasBanner }, { account, portraits }) => {
    // The length counts UTF-16 units, so most emoji take up two or more. Checking first means that
    // a bio that is too long changes nothing.
    if (about.length > longestAbout) throw new CoreError('A bio is at most 190 characters.')
    // `hasBanner` without a picture keeps the present banner
    if (hasBanner && !banner) await account.changeProfile({ about, color })
    else await portraits.choose('banner', banner, { about, color })
    return []
  })
}
