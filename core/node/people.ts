/** Joining and leaving communities and conversations, and deleting them. */
import type { PermsView } from '../../src/core_bridge/core'
import { decode } from '../../src/core_bridge/wire'
import { type Community, everyone, overwriteFor, peopleIn, permissionBits, withOverwrite } from '../model/community'
import { channelScope, handoversScope, linksScope, movesScope, officeScope, waitingScope } from '../model/kind'
import { activeDevices, type KnownProfile, newerOf } from '../model/profile'
import {
  type About,
  about,
  ban,
  botAccount,
  channel,
  formerHandovers,
  goneTo,
  invited,
  inviteLink,
  keptTimeout,
  keyOfRow,
  member,
  membership,
  noAbout,
  profile,
  role,
  rowOfKey,
  sealedKey,
} from '../model/rows'
import { type CarriedRow, communityMoved } from '../protocol/moving_operations'
import type { Accounts } from './accounts'
import type { Communities } from './communities'
import { asCarried, type Rows } from './rows'
import { demand } from './rules'
import { communityIdOf } from './signatures'

const noDevices = { devices: [] }
/** How many people a group can have, invited ones included: each of their pages seals things for all devices of the others. */
export const mostInGroup = 50

export class People {
  /** Finds the invite links of a community. */
  readonly links

  constructor(
    private readonly rows: Rows,
    private readonly accounts: Accounts,
    private readonly communities: Communities,
  ) {
    this.links = rows.index(linksScope, inviteLink, ({ communityId }) => [communityId])
  }

  /** Creates a community or conversation, with its owner as the first member. */
  create(known: Pick<About, 'kind' | 'seed' | 'name' | 'ownerId'>, everyoneMay: Partial<PermsView>) {
    const { rows } = this
    const id = communityIdOf(known)
    rows.put(id, about, id, { ...noAbout, ...known, createdAt: Date.now() })
    const permissions = permissionBits(everyoneMay)
    rows.put(id, role, String(everyone), { name: 'everyone', rank: 0, permissions, color: undefined })
    this.join(id, known.ownerId)
    return id
  }

  /** `code` is that of the invite link by which somebody joins. */
  join(communityId: string, accountId: string, code = '') {
    const { rows } = this
    demand(!rows.read(officeScope(communityId), ban, accountId), 'You are banned from this community.')
    demand(!rows.read(communityId, about, communityId)?.keptBy, communityMoved)
    if (!this.accounts.find(accountId) || rows.read(accountId, membership, communityId)) return
    // they may be a member already, whose page hasn't followed the community since it moved here
    if (!rows.read(communityId, member, accountId)) this.#addMember(communityId, accountId)
    this.activate(communityId, accountId, code)
  }

  #addMember(communityId: string, accountId: string) {
    const { rows } = this
    const timeout = rows.read(officeScope(communityId), keptTimeout, accountId)
    rows.remove(communityId, invited, accountId)
    this.#endAllowed(communityId, accountId)
    rows.put(communityId, member, accountId, {
      since: rows.latest,
      joinedAt: Date.now(),
      roleIds: [],
      nickname: '',
      timeoutUntil: timeout?.until ?? 0,
      timeoutReason: timeout?.reason ?? '',
      botKind: rows.read(accountId, botAccount, '')?.kind ?? '',
      isAsleep: false,
    })
    rows.remove(officeScope(communityId), keptTimeout, accountId)
  }

  /**
   * Somebody who was a member before comes back without their roles, so what channels have allowed them alone ends too. What is
   * denied to them stays.
   */
  #endAllowed(communityId: string, accountId: string) {
    for (const [channelId, row] of this.communities.find(communityId)?.all(channel) ?? []) {
      const own = overwriteFor(row, { kind: 'member', targetId: accountId })
      if (own.allow === 0) continue
      const changed = withOverwrite(row, { ...own, allow: 0 })
      this.rows.put(channelScope(communityId, channelId), channel, channelId, changed)
    }
  }

  /** Opens the community to a member. If they were a member at another node, they get the keys that were copied from there. */
  activate(communityId: string, accountId: string, code = '') {
    const { rows } = this
    const known = this.accounts.find(accountId)
    // the community may have a newer profile from the invitation, because a removed device can sign in with an old one
    if (known) rows.put(communityId, profile, accountId, newerOf(known, rows.read(communityId, profile, accountId)))
    const waiting = waitingScope(communityId, accountId)
    if (!rows.hasTooMany(waiting, sealedKey.number)) {
      const keys = rows.changedAfter(waiting, 0, Number.POSITIVE_INFINITY).rows
      if (keys.length > 0 && this.giveKeys(communityId, accountId, keys.map(asCarried))) rows.erase(waiting)
    }
    rows.put(accountId, membership, communityId, { code })
  }

  /**
   * Gives somebody keys that were copied here with a community. Returns false if they have too many: to refuse would keep them
   * out, and whoever can fill their account with keys could do that.
   */
  giveKeys(communityId: string, accountId: string, keys: readonly CarriedRow[]) {
    const { rows } = this
    if (rows.hasTooMany(accountId, sealedKey.number)) return false
    const find = (rowId: string) => rows.read(accountId, sealedKey, rowId)
    const active = new Set(activeDevices(this.accounts.find(accountId)?.profile ?? noDevices).map(({ id }) => id))
    for (const key of keys) {
      const id = rowOfKey(keyOfRow(key.id), communityId, find)
      const present = find(id)
      if (!present) rows.bring(accountId, { ...key, id })
      if (!present || !key.value) continue
      // devices that were added while the community was at another node have got the key there
      const held = new Set([...present.boxes, ...present.passedOn].map(({ holder }) => holder))
      const { passedOn } = decode(sealedKey.codec, key.value)
      const added = passedOn.filter(({ holder }) => active.has(holder) && !held.has(holder))
      if (added.length > 0)
        rows.put(accountId, sealedKey, id, { ...present, passedOn: [...present.passedOn, ...added] })
    }
    return true
  }

  /** Invites somebody. What is written before they join isn't sealed for them. */
  invite(communityId: string, accountId: string, known: KnownProfile, by: string) {
    const { rows } = this
    demand(!rows.read(officeScope(communityId), ban, accountId))
    if (rows.read(communityId, member, accountId) || rows.read(communityId, invited, accountId)) return
    const { kind, ownerId } = rows.read(communityId, about, communityId) ?? noAbout
    const isFull = () => rows.list(communityId, member).length + rows.list(communityId, invited).length >= mostInGroup
    demand(kind !== 'group' || !isFull(), 'too large')
    const { kind: botKind = '', isRevoked = false } = rows.read(accountId, botAccount, '') ?? {}
    demand(!isRevoked, "the bot's account isn't on its node (was it removed?)")
    if (kind !== 'community' && botKind !== '') {
      demand(botKind !== 'webhook', "Webhooks can't join direct messages or group chats.")
      const mayAdd = kind === 'direct' || botKind === 'external' || by === ownerId
      demand(mayAdd, "Only the group's owner can add a bot that runs on the server.")
    }
    const stored = rows.read(communityId, profile, accountId)
    if (!stored || known.profile.number > stored.profile.number) rows.put(communityId, profile, accountId, known)
    rows.put(communityId, invited, accountId, { by, at: Date.now() })
  }

  /**
   * Removes a member. Their profile stays, because their messages need it. A community that nobody needs any more is deleted.
   */
  leave(community: Community, accountId: string) {
    const { timeoutUntil: until = 0, timeoutReason: reason = '' } = community.get(member, accountId) ?? {}
    if (until > Date.now()) this.rows.put(officeScope(community.id), keptTimeout, accountId, { until, reason })
    this.rows.remove(community.id, member, accountId)
    this.rows.remove(accountId, membership, community.id)
    // a community stays as long as it has members, also those who haven't followed it here yet; one that has moved on is deleted
    // later, because its new node may lose it
    const { keptBy, kind, ownerId } = community.about ?? noAbout
    // a node that was restored from a backup may have forgotten that the owner is a member
    const hasOtherOwner = kind === 'community' && ownerId !== accountId
    if (keptBy === '' && peopleIn(community) === 0 && !hasOtherOwner) this.dissolve(community)
  }

  /** Whether somebody who isn't a member was one before: they have a profile here, and weren't invited since. */
  wasHere(community: Community, accountId: string) {
    return community.get(profile, accountId) !== undefined && !community.get(invited, accountId)
  }

  /** Whether somebody uses the community at this node. After a move, members do so only once their page has followed it. */
  isActiveIn({ id }: Community, accountId: string) {
    return this.rows.read(accountId, membership, id) !== undefined
  }

  /** Whether any person uses the community at this node. Bots don't count, nor do members who haven't followed it here. */
  hasActivePeople(community: Community) {
    return [...community.all(member)].some(([id, { botKind }]) => botKind === '' && this.isActiveIn(community, id))
  }

  /**
   * Removes a member against their will. The invite links that they have made end, so that they can't come back by one of them.
   */
  remove(community: Community, accountId: string) {
    for (const [code, { by }] of this.links.of(community.id)) {
      if (by === accountId) this.rows.remove(linksScope, inviteLink, code)
    }
    // nor can people join whom they have invited
    for (const [userId, { by }] of this.rows.list(community.id, invited)) {
      if (by === accountId) this.rows.remove(community.id, invited, userId)
    }
    this.leave(community, accountId)
  }

  /** A community that had left this node, or was being moved here, is open here from now on. */
  open(communityId: string, known: About) {
    const { rows } = this
    // a former owner may have paused changes
    this.communities.resumeChanges(communityId)
    rows.put(communityId, about, communityId, { ...known, keptBy: '', isComing: false })
    rows.remove(movesScope, goneTo, communityId)
    for (const [code, link] of this.links.of(communityId))
      if (link.movedTo) rows.put(linksScope, inviteLink, code, { ...link, movedTo: '' })
  }

  dissolve(community: Community) {
    const { id } = community
    // its owner may have paused changes, which mustn't keep the last member here
    this.communities.resumeChanges(id)
    for (const accountId of [...community.all(member).keys()]) this.rows.remove(accountId, membership, id)
    const scopes = this.rows.scopesOf(id)
    const { handovers, keptBy, stay } = community.about ?? noAbout
    // else its former keeper would take it back
    if (stay && !keptBy) this.rows.put(movesScope, goneTo, id, { address: '', at: Date.now() })
    if (handovers.length > 0) this.rows.put(handoversScope, formerHandovers, id, { handovers })
    // first of all, so that pages which have it open are told; what follows leaves no trace
    this.rows.remove(id, about, id)
    for (const scope of scopes) this.rows.erase(scope)
    this.communities.forget(id)
  }
}
