/**
 * Who may do what in a community or conversation. The node enforces these rules, the page shows only what they allow, and both
 * work out from them for which devices a channel is sealed.
 *
 * The owner may do everything. Everybody else has the permissions of "everyone" and of their own roles. Their rank is that of
 * their highest role that moderates or manages, and they can act only on people and roles below it. A channel's overwrites are
 * applied last: those for everyone, then those for roles, then those for the member.
 */

import type { PermsView } from '../../src/core_bridge/core'
import { type Kind, RowSet } from './kind'
import { activeDevices, type Device } from './profile'
import {
  type Author,
  about,
  awayChannel,
  type Channel,
  category,
  channel,
  invited,
  type Member,
  type Message,
  member,
  type Overwrite,
  ownersOf,
  profile,
  type Role,
  role,
} from './rows'

export const everyone = 0
const everyoneRow = String(everyone)

const permissionNames = [
  'send',
  'invite',
  'kick',
  'ban',
  'manageRoles',
  'manageChannels',
  'manageMessages',
  'mentionEveryone',
  'manageBots',
  'manageEvents',
  'manageEmoji',
  'moveMembers',
  'muteMembers',
  'deafenMembers',
] as const satisfies readonly (keyof PermsView)[]
export type Permission = (typeof permissionNames)[number]

const allPermissions = (1 << permissionNames.length) - 1
const permissionBit = (name: Permission) => 1 << permissionNames.indexOf(name)

/** A role that allows only these gives its members no power over others, and no protection from them. */
const plainPermissions = ['send', 'invite', 'mentionEveryone'] as const

export const permissionBits = (perms: Partial<PermsView>) =>
  permissionNames.reduce((bits, name) => (perms[name] ? bits | permissionBit(name) : bits), 0)

export const permsOf = (bits: number): PermsView => {
  const has = (name: Permission) => (bits & permissionBit(name)) !== 0
  return {
    send: has('send'),
    invite: has('invite'),
    kick: has('kick'),
    ban: has('ban'),
    manageRoles: has('manageRoles'),
    manageChannels: has('manageChannels'),
    manageMessages: has('manageMessages'),
    mentionEveryone: has('mentionEveryone'),
    manageBots: has('manageBots'),
    manageEvents: has('manageEvents'),
    manageEmoji: has('manageEmoji'),
    moveMembers: has('moveMembers'),
    muteMembers: has('muteMembers'),
    deafenMembers: has('deafenMembers'),
  }
}

/** What can be allowed and denied in one channel. */
export const ChannelRight = {
  view: 1,
  send: 2,
  react: 4,
  attach: 8,
  mentionEveryone: 16,
  manageMessages: 32,
  connect: 64,
  speak: 128,
  share: 256,
  soundboard: 512,
} as const
const allInChannel = Object.values(ChannelRight).reduce<number>((bits, right) => bits | right, 0)
const byDefault =
  ChannelRight.view |
  ChannelRight.react |
  ChannelRight.attach |
  ChannelRight.connect |
  ChannelRight.speak |
  ChannelRight.share |
  ChannelRight.soundboard
/** What somebody in a timeout can't do. */
const takenByTimeout =
  ChannelRight.send | ChannelRight.react | ChannelRight.attach | ChannelRight.speak | ChannelRight.share

export interface ReadingDevice {
  readonly userId: string
  readonly device: Device
  /**
   * Keys are found by the names of all devices that share them. A name contains how many devices the person has ever had. So
   * if a device was added and removed again, the others get a new key: the removed device may know the former one.
   */
  readonly name: string
}

interface Standing {
  readonly permissions: number
  readonly rank: number
}

/** A community's rows in memory, those of its channels included, and what is worked out from them. */
export class Community extends RowSet {
  readonly #readers = new Map<string, readonly ReadingDevice[]>()
  /** People who have joined, left or changed since a channel's readers were worked out, by channel. */
  readonly #changedPeople = new Map<string, Set<string>>()
  /** Grows with every change, so that others notice when their cached results are out of date. */
  version = 0
  /** What follows from the roles of members, as worked out since the last change: each of them may have a thousand. */
  readonly standings = new Map<string, Standing>()
  /**
   * Up to which birth a removed device's messages count, by account and device. The account is part of the name because anybody
   * can list another person's device as their own.
   */
  readonly #endsOfRemoved = new Map<string, number>()

  constructor(readonly id: string) {
    super()
  }

  override put<T>(kind: Kind<T>, id: string, value: T | undefined) {
    super.put(kind, id, value)
    this.#noteChange()
    // In a community of thousands somebody changes all the time. That affects only this person, so don't drop all readers.
    if (kind.number === member.number || kind.number === profile.number) {
      for (const changed of this.#changedPeople.values()) changed.add(id)
    } else if (kind.decidesWhoReads) this.#forgetReaders()
  }

  override clear(...except: readonly Kind<unknown>[]) {
    super.clear(...except)
    this.#noteChange()
    this.#forgetReaders()
  }

  #noteChange() {
    this.version++
    this.standings.clear()
  }

  #forgetReaders() {
    this.#readers.clear()
    this.#changedPeople.clear()
  }

  /**
   * Notes the removed devices, when the page has everything up to the change `latest`. What they write after that doesn't count.
   */
  noteRemovedDevices(latest: number) {
    for (const [userId, known] of this.all(profile)) {
      for (const { id, removedAt } of known.profile.devices) {
        const name = `${userId} ${id}`
        if (removedAt !== undefined && !this.#endsOfRemoved.has(name)) this.#endsOfRemoved.set(name, latest)
      }
    }
  }

  /** Whether a device may write for its person now, or could when the row with the birth `born` was written. */
  speaksFor(userId: string, deviceId: string, born?: number) {
    const end = this.#endsOfRemoved.get(`${userId} ${deviceId}`)
    return end === undefined || (born !== undefined && born <= end)
  }

  get about() {
    return this.get(about, this.id)
  }

  isOwner(userId: string) {
    return this.about?.ownerId === userId && this.get(member, userId) !== undefined
  }

  /** Whether a node that was restored from a backup may take this member for the owner. */
  mayCountAsOwner(userId: string) {
    const hasOwned = this.about?.kind === 'community' && ownersOf(this.about).has(userId)
    return this.isOwner(userId) || (hasOwned && this.get(member, userId) !== undefined)
  }

  /** The devices that may read a channel now, sorted by name. Returns the same array until a row changes. */
  readers(channelId: string): readonly ReadingDevice[] {
    const cached = this.#readers.get(channelId)
    const changed = this.#changedPeople.get(channelId)
    if (cached && changed?.size === 0) return cached
    const unchanged = cached?.filter(({ userId }) => !changed?.has(userId)) ?? []
    const toCheck = cached && changed ? [...changed] : [...this.all(member).keys()]
    const readers = [...unchanged, ...toCheck.flatMap((userId) => this.devicesReading(channelId, userId))]
    readers.sort((a, b) => (a.name < b.name ? -1 : 1))
    this.#readers.set(channelId, readers)
    this.#changedPeople.set(channelId, new Set())
    return readers
  }

  /**
   * Whether one device is among the readers. In a large community it takes long to work out all of them, which has to be done
   * again whenever any member changes something.
   */
  isReader(channelId: string, userId: string, deviceId: string) {
    return this.devicesReading(channelId, userId).some(({ device }) => device.id === deviceId)
  }

  /** The devices of one person that may read a channel now. */
  devicesReading(channelId: string, userId: string): readonly ReadingDevice[] {
    const profileRow = this.get(profile, userId)
    if (!profileRow || !mayInChannel(this, channelId, userId, ChannelRight.view)) return []
    const deviceCount = profileRow.profile.devices.length
    return activeDevices(profileRow.profile).map((device) => ({
      userId,
      device,
      name: `${userId}.${device.id}.${deviceCount}`,
    }))
  }
}

const rolesOf = (community: Community, { roleIds }: Member) =>
  [everyone, ...roleIds].flatMap((id) => community.get(role, String(id)) ?? [])

const permissionsThrough = (roles: readonly Role[]) => roles.reduce((bits, { permissions }) => bits | permissions, 0)

/** In a direct conversation the owner has no special permissions, and a group has no channels or roles to manage. */
const ownersPermissions: Readonly<Record<string, number>> = {
  community: allPermissions,
  group: permissionBits({ send: true, invite: true, kick: true, manageMessages: true, mentionEveryone: true }),
}

const noStanding: Standing = { permissions: 0, rank: 0 }

const standingOf = (community: Community, userId: string): Standing => {
  const memberRow = community.get(member, userId)
  if (!memberRow) return noStanding
  const known = community.standings.get(userId)
  if (known) return known
  const roles = rolesOf(community, memberRow)
  const isOwner = community.isOwner(userId)
  const ownersOnly = isOwner ? ownersPermissions[community.about?.kind ?? ''] : undefined
  const standing = {
    permissions: ownersOnly ?? permissionsThrough(roles),
    rank: isOwner ? Number.POSITIVE_INFINITY : Math.max(...roles.map(powerOf), 0),
  }
  community.standings.set(userId, standing)
  return standing
}

export const permissionsOf = (community: Community, userId: string) => standingOf(community, userId).permissions

/**
 * The permissions that somebody has through one role alone. They can't take these from the role, since they couldn't restore
 * them.
 */
export const permissionsOnlyThrough = (community: Community, userId: string, roleId: number) => {
  const memberRow = community.get(member, userId)
  if (!memberRow || community.isOwner(userId)) return 0
  const one = community.get(role, String(roleId))
  const roles = rolesOf(community, memberRow)
  return permissionsThrough(roles) & ~permissionsThrough(roles.filter((other) => other !== one))
}

export const may = (community: Community, userId: string, permission: Permission) =>
  (permissionsOf(community, userId) & permissionBit(permission)) !== 0

export const isPlain = ({ permissions }: Role) =>
  (permissions & ~plainPermissions.reduce((bits, name) => bits | permissionBit(name), 0)) === 0

/** The rank of a role when it comes to who may act on whom. Its stored rank also sorts it in lists. */
const powerOf = (one: Role) => (isPlain(one) ? 0 : one.rank)

/** The rank of a member: above every role for the owner, 0 for somebody whose roles neither moderate nor manage. */
export const rankOf = (community: Community, userId: string) => standingOf(community, userId).rank

/** Whether somebody may act on another member: never on themselves, the owner, or a member of the same or a higher rank. */
export const mayActOn = (community: Community, userId: string, targetId: string, permission: Permission) =>
  userId !== targetId &&
  may(community, userId, permission) &&
  community.get(member, targetId) !== undefined &&
  !community.isOwner(targetId) &&
  rankOf(community, userId) > rankOf(community, targetId)

export const mayChangeRole = (community: Community, userId: string, one: Role) =>
  may(community, userId, 'manageRoles') && powerOf(one) < rankOf(community, userId)

/** Whether somebody may give a role to anybody at all. */
export const mayGive = (community: Community, userId: string, one: Role) =>
  isPlain(one) ? may(community, userId, 'manageRoles') : mayChangeRole(community, userId, one)

/** Plain roles can be given to every other member, the owner included, the others only to members of a lower rank. */
export const mayGiveTo = (community: Community, userId: string, targetId: string, roleId: string) => {
  const roleRow = community.get(role, roleId)
  if (!roleRow || roleId === everyoneRow || userId === targetId || !community.get(member, targetId)) return false
  return (
    mayGive(community, userId, roleRow) && (isPlain(roleRow) || mayActOn(community, userId, targetId, 'manageRoles'))
  )
}

/** Whether somebody manages messages or channels. Only these members post announcements. */
export const managesMessages = (community: Community, userId: string) =>
  may(community, userId, 'manageMessages') || may(community, userId, 'manageChannels')

const withOverwrites = (bits: number, { allow, deny }: Pick<Overwrite, 'allow' | 'deny'>) => (bits & ~deny) | allow

/** The number of members, bots not included. */
export const peopleIn = (community: Community) =>
  [...community.all(member).values()].filter(({ botKind }) => botKind === '').length

/** The ids of both people of a direct conversation, which are its seed, also if one of them isn't in it at the moment. */
export const directPair = ({ about }: Community) => (about?.kind === 'direct' ? about.seed.split(' ') : [])

/** Whether somebody can be in a conversation. A direct one has its two people only, whatever an altered node says. */
export const belongs = (community: Community, userId: string) =>
  community.about !== undefined && (community.about.kind !== 'direct' || directPair(community).includes(userId))

/** Whether a member is a bot whose keys the node has. Whatever such a bot reads, those who run the node can read too. */
export const isOnServer = ({ botKind }: Member) => botKind !== '' && botKind !== 'external'

/** The voice channel to which idle people are moved. Nobody can speak there. */
export const isAwayChannel = (community: Community, channelId: string) => {
  const { channelId: chosen, minutes = 0 } = community.get(awayChannel, '') ?? {}
  return minutes > 0 && chosen === channelId
}

const inMessages = ChannelRight.attach | ChannelRight.mentionEveryone
const inTalks = ChannelRight.speak | ChannelRight.share | ChannelRight.soundboard

/** Leaves out rights that can't be used: who can't write can't attach anything, and who can't connect can't speak. */
const usable = (community: Community, channelId: string, bits: number) => {
  if (!(bits & ChannelRight.view)) return 0
  const writes = bits & ChannelRight.send ? bits : bits & ~inMessages
  return bits & ChannelRight.connect && !isAwayChannel(community, channelId) ? writes : writes & ~inTalks
}

/** What a member may do in a channel, timeouts aside. `row` may be a version of the channel that isn't stored. */
export const channelRights = (
  community: Community,
  channelId: string,
  userId: string,
  row = community.get(channel, channelId),
) => {
  const memberRow = community.get(member, userId)
  if (!row || !memberRow || !belongs(community, userId)) return 0
  if (community.isOwner(userId) && community.about?.kind === 'community') {
    return usable(community, channelId, allInChannel)
  }
  const isServerReader = row.serverReaders.includes(userId)
  const isClosedTo = row.encrypted && isOnServer(memberRow) && !isServerReader
  if (isClosedTo && community.about?.kind === 'community') return 0
  const permissions = permissionsOf(community, userId)
  const has = (permission: Permission) => (permissions & permissionBit(permission)) !== 0
  let bits: number = byDefault
  if (has('send') && (row.kind !== 'announcement' || managesMessages(community, userId))) bits |= ChannelRight.send
  if (has('mentionEveryone')) bits |= ChannelRight.mentionEveryone
  if (has('manageMessages')) bits |= ChannelRight.manageMessages
  const combined = (isMeant: (overwrite: Overwrite) => boolean) =>
    row.overwrites
      .filter(isMeant)
      .reduce((all, { allow, deny }) => ({ allow: all.allow | allow, deny: all.deny | deny }), { allow: 0, deny: 0 })
  const roleIds = new Set(memberRow.roleIds.map(String))
  bits = withOverwrites(
    bits,
    combined(({ kind, targetId }) => kind === 'role' && targetId === everyoneRow),
  )
  bits = withOverwrites(
    bits,
    combined(({ kind, targetId }) => kind === 'role' && roleIds.has(targetId)),
  )
  bits = withOverwrites(
    bits,
    combined(({ kind, targetId }) => kind === 'member' && targetId === userId),
  )
  // a bot that was allowed to read an encrypted channel also sees it if it is private
  if (isServerReader) bits |= ChannelRight.view
  return usable(community, channelId, bits)
}

/**
 * Whether a bot on the server can read an encrypted channel or a conversation. Asked for each channel after every change, so it
 * looks only at bots: there may be thousands of readers.
 */
export const serverCanRead = (community: Community, channelId: string) =>
  community.get(channel, channelId)?.encrypted === true &&
  [...community.all(member)].some(
    ([userId, row]) => isOnServer(row) && community.devicesReading(channelId, userId).length > 0,
  )

export const mayInChannel = (community: Community, channelId: string, userId: string, right: number) =>
  (channelRights(community, channelId, userId) & right) !== 0

/** Slow mode doesn't apply to members who manage channels, or who manage messages in this channel or everywhere. */
export const isSparedSlowMode = (community: Community, channelId: string, userId: string) =>
  managesMessages(community, userId) || mayInChannel(community, channelId, userId, ChannelRight.manageMessages)

/** What the node stores about the author with a new message. Bots and managers are free from filters and limits. */
export const authorNow = (community: Community, channelId: string, userId: string): Author => {
  const { botKind = '', joinedAt = 0 } = community.get(member, userId) ?? {}
  return {
    botKind,
    isFree: botKind !== '' || isSparedSlowMode(community, channelId, userId),
    mayCallEverybody: mayInChannel(community, channelId, userId, ChannelRight.mentionEveryone),
    joinedAt,
  }
}

/** The same for an existing message. The oldest ones were stored without it: there the author's present state counts. */
export const authorThen = (
  community: Community,
  channelId: string,
  { author, authorId }: Pick<Message, 'author' | 'authorId'>,
): Author => author ?? authorNow(community, channelId, authorId)

type Target = Pick<Overwrite, 'kind' | 'targetId'>

const isFor =
  ({ kind, targetId }: Target) =>
  (other: Overwrite) =>
    other.kind === kind && other.targetId === targetId

export const overwriteFor = (row: Channel, target: Target): Overwrite =>
  row.overwrites.find(isFor(target)) ?? { kind: target.kind, targetId: target.targetId, allow: 0, deny: 0 }

/** Sets the overwrite for a role or member. One that neither allows nor denies anything is removed. */
export const withOverwrite = (row: Channel, overwrite: Overwrite): Channel => {
  const isSame = isFor(overwrite)
  const others = row.overwrites.filter((other) => !isSame(other))
  return { ...row, overwrites: overwrite.allow || overwrite.deny ? [...others, overwrite] : others }
}

/**
 * The rights that somebody would lose if the channel were changed to `row`. Such a change is refused, since they couldn't undo
 * it.
 */
export const lostThrough = (community: Community, channelId: string, userId: string, row: Channel) =>
  channelRights(community, channelId, userId) & ~channelRights(community, channelId, userId, row)

export const isInTimeout = (community: Community, userId: string, now: number) =>
  (community.get(member, userId)?.timeoutUntil ?? 0) > now && !community.isOwner(userId)

/** What a member may do in a channel at this moment. */
export const presentRights = (community: Community, channelId: string, userId: string, now: number) => {
  const bits = channelRights(community, channelId, userId)
  return isInTimeout(community, userId, now) ? bits & ~takenByTimeout : bits
}

/** Whether somebody may set the overwrite for a role or member, in channels that they manage. */
export const mayOverwrite = (community: Community, userId: string, { kind, targetId }: Target) => {
  const roleRow = kind === 'role' ? community.get(role, targetId) : undefined
  return (roleRow ? powerOf(roleRow) : rankOf(community, targetId)) < rankOf(community, userId)
}

export const mayManageChannel = (community: Community, channelId: string, userId: string) =>
  may(community, userId, 'manageChannels') && mayInChannel(community, channelId, userId, ChannelRight.view)

/** In a conversation everybody may pin messages. */
export const mayPin = (community: Community, channelId: string, userId: string) =>
  mayInChannel(
    community,
    channelId,
    userId,
    community.about?.kind === 'community' ? ChannelRight.manageMessages : ChannelRight.view,
  )

export const mayReadLog = (community: Community, userId: string) =>
  (['kick', 'ban', 'manageRoles', 'manageChannels', 'manageMessages'] as const).some((permission) =>
    may(community, userId, permission),
  )

/** Whether only some roles and members see the channel. */
export const isPrivate = ({ overwrites }: Channel) =>
  overwrites.some(
    ({ kind, targetId, deny }) => kind === 'role' && targetId === everyoneRow && (deny & ChannelRight.view) !== 0,
  )

/**
 * The people who read a channel. In a conversation they include those who were invited and haven't answered yet. In one of two
 * people they also include the one who has left, because every message invites them again.
 */
export const peopleReading = (community: Community, channelId: string): ReadonlySet<string> => {
  const invitedIds = community.about?.kind === 'community' ? [] : community.all(invited).keys()
  return new Set([...community.readers(channelId).map(({ userId }) => userId), ...invitedIds, ...directPair(community)])
}

/**
 * For whom messages in a conversation have to wait, because nobody but their author can read there. What is written before that
 * person joins is lost to them, since it is sealed for those who are there.
 */
export const awaitedReader = (community: Community, channelId: string) => {
  if (community.about?.kind === 'community') return undefined
  const present = new Set(community.readers(channelId).map(({ userId }) => userId))
  if (present.size > 1) return undefined
  const [invitedId] = community.all(invited).keys()
  return invitedId ?? directPair(community).find((userId) => !present.has(userId))
}

/** Whether a channel is a conversation or private. If people join there before a message is sent, its author is asked first. */
export const isConfidential = (community: Community, channelId: string) => {
  const row = community.get(channel, channelId)
  return community.about?.kind !== 'community' || (row !== undefined && isPrivate(row))
}

/** The overwrites of a channel that only these roles see. */
export const privateTo = (roleIds: readonly number[]): Overwrite[] => [
  { kind: 'role', targetId: everyoneRow, allow: 0, deny: ChannelRight.view },
  ...roleIds.map((id) => ({ kind: 'role' as const, targetId: String(id), allow: ChannelRight.view, deny: 0 })),
]

export const byPosition = <T extends { readonly position: number }>(
  [, a]: readonly [string, T],
  [, b]: readonly [string, T],
) => a.position - b.position

export const categoriesInOrder = (community: Community) => [...community.all(category)].sort(byPosition)

/** Those without a category first, then category by category. */
export const channelsInOrder = (community: Community) => {
  const categoryIds = categoriesInOrder(community).map(([id]) => Number(id))
  const categoryIndex = ({ categoryId }: Channel) => (categoryId === undefined ? -1 : categoryIds.indexOf(categoryId))
  return [...community.all(channel)].sort(
    ([, a], [, b]) => categoryIndex(a) - categoryIndex(b) || a.position - b.position,
  )
}
