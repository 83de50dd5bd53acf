/** Direct and group conversations: small communities with one text channel and one for talking. */
import { createHash } from 'node:crypto'
import * as core from '../../src/core_bridge/core'
import { idFromBytes, isId, randomId } from '../ids'
import { startDirect, startGroup } from '../node_operations'
import { openProfile, withContent } from '../profile'
import { everyone, permissionBits } from '../rights'
import { about, type Channel, channel, channelScope, member, role } from '../rows'
import type { HomeNode } from './home_node'
import { demand, ownCommunity } from './rules'

const mostPeople = 50

/** The same whichever of the two asks. */
const directId = (a: string, b: string) =>
  idFromBytes(
    createHash('sha256')
      .update(`velwyn direct conversation ${[a, b].sort().join(' ')}`)
      .digest(),
  )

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

  const open = (id: string, kind: 'direct' | 'group', name: string, ownerId: string) => {
    rows.put(id, about, id, { kind, name, ownerId, createdAt: Date.now(), picture: '' })
    const permissions = permissionBits({ send: true, invite: kind === 'group', mentionEveryone: kind === 'group' })
    rows.put(id, role, String(everyone), { name: 'everyone', rank: 0, permissions, color: undefined })
    for (const place of [emptyChannel, { ...emptyChannel, name: 'voice', isVoice: true, position: 1 }]) {
      const channelId = randomId()
      rows.put(channelScope(id, channelId), channel, channelId, place)
    }
  }

  node.serve(startDirect, async ({ person }, _connection, { accountId }) => {
    const other = await openProfile(person)
    demand(other.id !== accountId, "That's you.")
    return changes.make(() => {
      const conversationId = directId(accountId, other.id)
      if (!communities.find(conversationId)) open(conversationId, 'direct', '', accountId)
      people.join(conversationId, accountId)
      const waits = rows.read(conversationId, member, other.id) === undefined
      if (waits) people.ask(conversationId, other.id, withContent(person), accountId)
      return { conversationId, waits }
    })
  })

  node.serve(startGroup, async ({ conversationId, name, people: asked }, _connection, { accountId }) => {
    const others = await Promise.all(asked.map(async (person) => ({ person, id: (await openProfile(person)).id })))
    await changes.make(() => {
      demand(isId(conversationId) && others.length < mostPeople && name.length <= 100, 'name too long')
      if (!communities.find(conversationId)) {
        open(conversationId, 'group', name.trim(), accountId)
        people.join(conversationId, accountId)
      }
      ownCommunity(communities, conversationId, { accountId })
      for (const { id, person } of others) {
        if (id !== accountId) people.ask(conversationId, id, withContent(person), accountId)
      }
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
