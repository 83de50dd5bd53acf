/** Direct and group conversations: small communities with one text channel and one for talking. */
import * as core from '../../../src/core_bridge/core'
import { isId, randomId } from '../../model/ids'
import { openProfile, withContent } from '../../model/profile'
import { type Channel, channel, channelScope, member, seedOfTwo } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { communityIdOf } from '../../node/people'
import { demand, ownCommunity } from '../../node/rules'
import { startDirect, startGroup } from '../../protocol/node_operations'

const mostPeople = 50

const emptyChannel: Channel = {
  name: 'general',
  topic: '',
  kind: 'text',
  isVoice: false,
  encrypted: true,
  categoryId: undefined,
  position: 0,
  slowModeSeconds: 0,
  overwrites: [],
}

export const serveConversations = (node: HomeNode) => {
  const { rows, communities, people, changes } = node

  /** The conversation that began with a seed, which it does now if it hasn't. */
  const open = (kind: 'direct' | 'group', seed: string, name: string, ownerId: string) => {
    const id = communityIdOf({ kind, seed })
    if (communities.find(id)) return id
    const isGroup = kind === 'group'
    people.begin({ kind, seed, name, ownerId }, { send: true, invite: isGroup, mentionEveryone: isGroup })
    for (const place of [emptyChannel, { ...emptyChannel, name: 'voice', isVoice: true, position: 1 }]) {
      const channelId = randomId()
      rows.put(channelScope(id, channelId), channel, channelId, place)
    }
    return id
  }

  node.serve(startDirect, async ({ person }, _connection, { accountId }) => {
    const other = await openProfile(person)
    demand(other.id !== accountId, "That's you.")
    return changes.make(() => {
      const conversationId = open('direct', seedOfTwo(accountId, other.id), '', accountId)
      people.join(conversationId, accountId)
      const waits = rows.read(conversationId, member, other.id) === undefined
      if (waits) people.ask(conversationId, other.id, withContent(person), accountId)
      return { conversationId, waits }
    })
  })

  node.serve(startGroup, async ({ attempt, name, people: asked }, _connection, { accountId }) => {
    const others = await Promise.all(asked.map(async (person) => ({ person, id: (await openProfile(person)).id })))
    return changes.make(() => {
      demand(isId(attempt) && others.length < mostPeople && name.length <= 100, 'name too long')
      const conversationId = open('group', `${accountId} ${attempt}`, name.trim(), accountId)
      ownCommunity(communities, conversationId, { accountId })
      for (const { id, person } of others) {
        if (id !== accountId) people.ask(conversationId, id, withContent(person), accountId)
      }
      return conversationId
    })
  })

  node.change(core.closeConversation, ({ conversationId }, who) => {
    const community = ownCommunity(communities, conversationId, who)
    const alone = community.all(member).size === 1 && community.about?.kind !== 'community'
    demand(
      alone && community.isOwner(who.accountId),
      'Only a conversation of yours that nobody else joined can be closed.',
    )
    people.dissolve(community)
  })

  node.change(core.dismissDeclined, () => {})
}
