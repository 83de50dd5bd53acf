/*
 * Checks who gets which rights in a community and whether `Community` keeps its cached readers
 * right. A shared builder makes a fresh community in memory for each case, so no test sees rows
 * that another one changed. The tables run one rule per row, and the later tests put altered rows
 * on top before they ask again. The builder adds no profiles, so a channel has no reading devices
 * until a test puts some.
 */
import { expect, test } from 'vitest'
import { make } from '../../src/core_bridge/wire'
import {
  ChannelRight,
  Community,
  channelRights,
  isInTimeout,
  managesMessages,
  mayActOn,
  permissionBits,
  permsOf,
  presentRights,
  privateTo,
  rankOf,
} from './community'
import { readersText } from './key_groups'
import { type Device, Profile } from './profile'
import {
  about,
  type Channel,
  channel,
  invited,
  Member,
  member,
  newChannel,
  noAbout,
  type Overwrite,
  profile,
  role,
} from './rows'

/**
 * Bits of a channel's rights, which differ from the permission bits of roles: `manageMessages` is
 * 32 here, but 1 << 6 = 64 in a role.
 */
const { view, send, react, manageMessages, speak } = ChannelRight

/**
 * Role 0 needn't be listed, since `rolesOf` puts it before a member's own roles.
 */
const memberWith = (...roleIds: number[]) => make(Member, { roleIds })

/** A community with an owner, an admin above a moderator, a plain member, and a channel. */
const community = (settings: Partial<Channel> = {}, kind = 'community') => {
  const made = new Community('here')
  // The row's id has to equal the community's, because `about` is looked up by it and ownership
  // depends on that. The seed matters only for the kind `direct`, where it is split at the space
  // into the two people who belong.
  made.put(about, 'here', { ...noAbout, kind, seed: 'owner plain', ownerId: 'owner' })
  const roles = [
    { name: 'everyone', rank: 0, permissions: permissionBits({ send: true }) },
    { name: 'admin', rank: 1000, permissions: permissionBits({ kick: true, manageRoles: true, manageChannels: true }) },
    { name: 'moderator', rank: 999, permissions: permissionBits({ kick: true, manageMessages: true }) },
  ]
  // The index becomes the role's id, so "everyone" has to stay first in the list.
  for (const [id, settings] of roles.entries()) made.put(role, String(id), { ...settings, color: undefined })
  // Without this row `isOwner` would be false, even though `ownerId` names this person.
  made.put(member, 'owner', memberWith())
  made.put(member, 'admin', memberWith(1))
  made.put(member, 'moderator', memberWith(2))
  made.put(member, 'plain', memberWith())
  made.put(channel, 'talk', { ...newChannel, name: 'talk', ...settings })
  return made
}

/**
 * `deny` is taken away before `allow` is added, so a bit that is in both ends up allowed.
 */
const on = (kind: Overwrite['kind'], targetId: string, allow: number, deny: number): Overwrite => ({
  kind,
  targetId,
  allow,
  deny,
})

// Overwrites are given out of effect order nowhere by accident: for the moderator, role 0 first
// clears `send` (2), then role 2 sets it again, and an overwrite for the member would come after
// both.
test.each<[string, Partial<Channel>, string, number, boolean]>([
  ['everybody writes where nothing is changed', {}, 'plain', send, true],
  ['strangers do nothing', {}, 'stranger', view, false],
  ['only managers announce', { kind: 'announcement' }, 'plain', send, false],
  ['only managers announce', { kind: 'announcement' }, 'moderator', send, true],
  [
    'a role may be allowed to announce',
    { kind: 'announcement', overwrites: [on('role', '0', send, 0)] },
    'plain',
    send,
    true,
  ],
  [
    'the overwrite for a role counts more than the one for everyone',
    { overwrites: [on('role', '0', 0, send), on('role', '2', send, 0)] },
    'moderator',
    send,
    true,
  ],
  [
    'the overwrite for a member counts most',
    { overwrites: [on('role', '2', send, 0), on('member', 'moderator', 0, send)] },
    'moderator',
    send,
    false,
  ],
  [
    'overwrites for roles that a member doesn’t have change nothing',
    { overwrites: [on('role', '1', 0, send)] },
    'moderator',
    send,
    true,
  ],
  [
    'somebody who can’t see a channel has no other right there',
    { overwrites: [on('role', '0', react, view)] },
    'plain',
    react,
    false,
  ],
  ['only its roles see a private channel', { overwrites: privateTo([1]) }, 'admin', view, true],
  ['only its roles see a private channel', { overwrites: privateTo([1]) }, 'moderator', view, false],
  [
    'no overwrite takes anything from the owner',
    { overwrites: [on('member', 'owner', 0, view), ...privateTo([])] },
    'owner',
    view,
    true,
  ],
])('%s', (_rule, settings, userId, right, allowed) => {
  expect((channelRights(community(settings), 'talk', userId) & right) !== 0).toBe(allowed)
})

// The moderator fails on themselves because both ids are equal, before ranks are compared.
// Otherwise the higher rank wins, as 1000 over 999.
test.each<[string, string, boolean]>([
  ['owner', 'admin', true],
  ['admin', 'moderator', true],
  ['admin', 'owner', false],
  ['moderator', 'admin', false],
  ['moderator', 'moderator', false],
  ['moderator', 'plain', true],
  ['moderator', 'stranger', false],
  ['plain', 'moderator', false],
])('%s removing %s: %s', (userId, targetId, allowed) => {
  expect(mayActOn(community(), userId, targetId, 'kick')).toBe(allowed)
})

test('somebody in a timeout can read, but not write, react or talk, and the owner can’t be in one', () => {
  const here = community()
  // The owner gets the same row, so that only ownership can explain the different result.
  for (const userId of ['plain', 'owner']) here.put(member, userId, { ...memberWith(), timeoutUntil: 1000 })
  const during = presentRights(here, 'talk', 'plain', 999)
  expect([view, send, react, speak].map((right) => (during & right) !== 0)).toEqual([true, false, false, false])
  // A timeout ends at its exact time: 1000 > 999 still holds, 1000 > 1000 doesn't.
  expect(presentRights(here, 'talk', 'plain', 1000) & send).toBe(send)
  expect(isInTimeout(here, 'owner', 999)).toBe(false)
})

test('nobody has special permissions in a direct conversation', () => {
  const direct = community({}, 'direct')
  expect(channelRights(direct, 'talk', 'owner') & manageMessages).toBe(0)
  // This fails for lack of the permission, not of rank: an owner's rank is infinite here too, but
  // `direct` has no owner's permissions, which leaves those of "everyone".
  expect(mayActOn(direct, 'owner', 'plain', 'kick')).toBe(false)
  expect(managesMessages(direct, 'owner')).toBe(false)
})

test('permissions are the same after they were stored as bits, and a rank is that of the highest role', () => {
  // `permsOf(0)` supplies every name as false, so the comparison also notices a bit that was set
  // wrongly. Here the bits are 8 + 8192 = 8200.
  const perms = { ...permsOf(0), ban: true, deafenMembers: true }
  expect(permsOf(permissionBits(perms))).toEqual(perms)
  expect(['owner', 'admin', 'moderator', 'plain'].map((userId) => rankOf(community(), userId))).toEqual([
    Number.POSITIVE_INFINITY,
    1000,
    999,
    0,
  ])
})

test('bots on the server read an encrypted channel only where the owner lets them, private or not', () => {
  const seenBy = (botKind: Member['botKind'], settings: Partial<Channel>) => {
    const here = community(settings)
    here.put(member, 'bot', { ...memberWith(), botKind })
    return (channelRights(here, 'talk', 'bot') & view) !== 0
  }
  const isPrivate = { overwrites: privateTo([1]) }
  const listed = { serverReaders: ['bot'] }
  expect(seenBy('node', {})).toBe(false)
  expect(seenBy('external', {})).toBe(true)
  expect(seenBy('node', { encrypted: false })).toBe(true)
  expect(seenBy('api', listed)).toBe(true)
  // The bot lacks role 1, but being listed adds `view` after the overwrites have removed it.
  expect(seenBy('api', { ...listed, ...isPrivate })).toBe(true)
  expect(seenBy('external', isPrivate)).toBe(false)
})

test('a channel’s cached readers are right after people have joined, left or changed', () => {
  const none = new Uint8Array()
  const devicesOf = (userId: string, count: number) =>
    Array.from({ length: count }, (_, i) => ({
      id: `${userId}${i}`,
      name: '',
      signKey: none,
      sealKey: none,
      addedAt: 0,
    }))
  const known = (userId: string, count: number) => ({
    content: none,
    signature: none,
    profile: make(Profile, { devices: devicesOf(userId, count) }),
  })
  // The order matters: zoe has a profile before she is a member, and the channel becomes private
  // before she gets the role that sees it. Changes of members and profiles recheck one person,
  // while those of the channel and `clear` drop the whole cache.
  const changes: readonly ((made: Community) => void)[] = [
    (made) => made.put(profile, 'owner', known('owner', 1)),
    (made) => made.put(profile, 'plain', known('plain', 2)),
    (made) => made.put(profile, 'zoe', known('zoe', 1)),
    (made) => made.put(member, 'zoe', memberWith()),
    (made) => made.put(channel, 'talk', { ...newChannel, overwrites: privateTo([2]) }),
    (made) => made.put(member, 'zoe', memberWith(2)),
    (made) => made.put(member, 'plain', undefined),
    (made) => made.put(channel, 'talk', newChannel),
    (made) => made.put(profile, 'zoe', known('zoe', 3)),
    (made) => made.clear(),
  ]
  const cached = community()
  for (const [i, change] of changes.entries()) {
    change(cached)
    const fresh = community()
    // Replays all changes up to this one without asking for readers in between, so the result is
    // worked out from every member, with no cache.
    for (const earlier of changes.slice(0, i + 1)) earlier(fresh)
    expect(readersText(cached.readers('talk'))).toBe(readersText(fresh.readers('talk')))
  }
})

test('a channel’s readers aren’t worked out again when somebody is invited, which every member can do all the time', () => {
  const made = community()
  const before = made.readers('talk')
  made.put(invited, 'zoe', { by: 'plain', at: 1 })
  // `toBe` compares identity: an equal array that was built again would fail.
  expect(made.readers('talk')).toBe(before)
})

test('a set of devices has another name after a device was added and removed, since that device may know its key', () => {
  const made = community()
  const none = new Uint8Array()
  const device = (id: string) => ({ id, name: '', signKey: none, sealKey: none, addedAt: 0 })
  const namesWith = (...devices: readonly Device[]) => {
    made.put(profile, 'owner', { content: none, signature: none, profile: make(Profile, { devices }) })
    return readersText(made.readers('talk'))
  }
  const before = namesWith(device('laptop'))
  expect(namesWith(device('laptop'), device('phone'))).not.toBe(before)
  // The removed phone stays in the list, which still counts two devices. So the laptop is named
  // `owner.laptop.2`, where it was `owner.laptop.1` before.
  expect(namesWith(device('laptop'), { ...device('phone'), removedAt: 1 })).not.toBe(before)
})
