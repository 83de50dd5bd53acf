/** Direct and group conversations: small communities with one text channel and one for talking. */

import * as core from '../../../src/core_bridge/core'
import { encode } from '../../../src/core_bridge/wire'
import { isId, randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import type { SignedProfile } from '../../model/profile'
import { channel, directSeed, invited, member, newChannel } from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import { anybody, type Guard, type Inside, members } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { mostInGroup } from '../../node/people'
import { limitInvitations } from '../../node/rates'
import { demand } from '../../node/rules'
import { communityIdOf } from '../../node/signatures'
import { startDirect, startGroup } from '../../protocol/node_operations'
import { declined, devicesLackingName, groupName, shareGroupName } from './model'

/** In bytes, sealed for all devices of a person. */
const largestName = 32 * 1024

/**
 * Returns the id of the conversation with this seed, and creates it if there is none yet. A new one counts towards the
 * limits of `who`, which is left out for bots.
 */
const openConversation = (
  node: HomeNode,
  wanted: { readonly kind: 'direct' | 'group'; readonly seed: string; readonly name: string; readonly ownerId: string },
  who?: SignedIn,
) => {
  const { communities, people, rows } = node
  const id = communityIdOf(wanted)
  if (communities.find(id)) return id
  if (who) {
    node.limitNewCommunity(who)
    node.limitProfileMemory(who)
  }
  const isGroup = wanted.kind === 'group'
  people.create(wanted, { send: true, invite: isGroup, mentionEveryone: isGroup })
  for (const row of [{ name: 'general' }, { name: 'voice', isVoice: true, position: 1 }]) {
    const channelId = randomId()
    rows.put(channelScope(id, channelId), channel, channelId, { ...newChannel, ...row })
  }
  return id
}

/**
 * Opens the only conversation that two people can have, and invites the other person. `waits` is true if they still have to
 * join.
 */
export const openDirect = (node: HomeNode, accountId: string, person: SignedProfile, who?: SignedIn) => {
  const { people, rows } = node
  const other = node.profiles.open(person)
  demand(other.id !== accountId, "That's you.")
  const wanted = { kind: 'direct', seed: directSeed(accountId, other.id), name: '', ownerId: accountId } as const
  const conversationId = openConversation(node, wanted, who)
  people.join(conversationId, accountId)
  const waits = rows.read(conversationId, member, other.id) === undefined
  if (waits) people.invite(conversationId, other.id, other.newest, accountId)
  return { conversationId, waits }
}

const membersOfConversation: Guard<{ readonly conversationId: string }, Inside> = (node, { conversationId }, who) =>
  members(node, { communityId: conversationId }, who)

export const serveConversations = (node: HomeNode) => {
  const { people, rows } = node

  node.change(startDirect, anybody, ({ person }, who) => {
    limitInvitations(node.rates, who.accountId)
    node.limitProfileMemory(who, person)
    return openDirect(node, who.accountId, person, who)
  })

  node.change(startGroup, anybody, ({ attempt, people: invitees }, who) => {
    const { accountId } = who
    demand(isId(attempt) && invitees.length < mostInGroup, 'bad id')
    limitInvitations(node.rates, accountId, invitees.length)
    for (const person of invitees) node.limitProfileMemory(who, person)
    const wanted = { kind: 'group', seed: `${accountId} ${attempt}`, name: '', ownerId: accountId } as const
    const conversationId = openConversation(node, wanted, who)
    // if an earlier attempt has created the group, this person may have left it since: then this refuses
    members(node, { communityId: conversationId }, who)
    for (const { id, newest } of invitees.map((person) => node.profiles.open(person))) {
      if (id !== accountId) people.invite(conversationId, id, newest, accountId)
    }
    return conversationId
  })

  node.change(shareGroupName, membersOfConversation, ({ names }, { community }, who) => {
    demand(community.about?.kind === 'group' && names.length <= mostInGroup, 'name too long')
    for (const { accountId, name } of names) {
      const belongsToGroup = community.get(member, accountId) ?? community.get(invited, accountId)
      const size = encode(groupName.codec, name).length
      // a person who has the name on all devices keeps it, so that nobody can replace it
      const lacksName = devicesLackingName(community, accountId).length > 0
      if (!belongsToGroup || size > largestName || !lacksName) continue
      node.limitMemory(who, size)
      rows.put(community.id, groupName, accountId, name)
    }
  })

  node.remove(core.closeConversation, membersOfConversation, (_args, { community }, who) => {
    const isConversation = community.about?.kind !== 'community'
    const isAlone = community.all(member).size === 1
    demand(
      isConversation && isAlone && community.isOwner(who.accountId),
      'Only a conversation of yours that nobody else joined can be closed.',
    )
    people.dissolve(community)
  })

  node.change(core.dismissDeclined, membersOfConversation, (_args, { community }) => {
    for (const id of [...community.all(declined).keys()]) rows.remove(community.id, declined, id)
  })
}
