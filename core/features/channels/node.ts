/** Making and changing communities, their categories and channels. */

import * as core from '../../../src/core_bridge/core'
import {
  ChannelRight,
  categoriesInOrder,
  channelRights,
  mayInChannel,
  mayManageChannel,
  privateTo,
  withOverwrite,
} from '../../model/community'
import { openChannelId, randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { away, type Channel, category, channel, newChannel, role } from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import {
  checkedName,
  demand,
  demandOwner,
  demandVoice,
  managed,
  noChannel,
  ownCommunity,
  refuse,
} from '../../node/rules'
import { seenChannel } from '../messages/writing'
import { longestCategoryName, longestSlowMode, longestTopic, mostChannels } from './model'
import { movedBefore } from './order'

const channelName = (name: string) => checkedName(name, 100, 'A channel name is 1 to 100 characters.')
const categoryName = (name: string) => checkedName(name, longestCategoryName, 'A category name is 1 to 40 characters.')
const longestCommunityName = 100
const mostCategories = 50

export const serveChannels = (node: HomeNode) => {
  const { rows, communities, people } = node

  node.change(core.createCommunity, ({ name }, who) => {
    const { accountId } = who
    node.countInMind(who)
    const known = { kind: 'community' as const, seed: `${accountId} ${randomId()}`, ownerId: accountId }
    const communityId = people.begin(
      { ...known, name: checkedName(name, longestCommunityName, `A name is 1 to ${longestCommunityName} characters.`) },
      { send: true, invite: true },
    )
    node.log(communityId, accountId, { action: 'created' })
    return communityId
  })

  node.remove(core.deleteCommunity, ({ communityId }, who) => {
    const community = ownCommunity(communities, communityId, who)
    demandOwner(community, who, 'only the owner can delete the community')
    people.dissolve(community)
  })

  const addChannel = (
    communityId: string,
    who: SignedIn,
    wanted: Partial<Channel>,
    privately: readonly number[] | undefined,
  ) => {
    const community = managed(communities, communityId, who, 'manageChannels')
    demandVoice(community, who)
    const roleIds = privately && [...new Set(privately)]
    const areThere = roleIds?.every((id) => community.get(role, String(id)) !== undefined) ?? true
    demand(areThere, 'That role no longer exists.')
    demand(community.all(channel).size < mostChannels, 'too large')
    const channelId = wanted.encrypted === false ? openChannelId() : randomId()
    const places = [...community.all(channel).values()].filter(({ categoryId }) => categoryId === undefined)
    const made: Channel = {
      ...newChannel,
      position: Math.max(-1, ...places.map(({ position }) => position)) + 1,
      overwrites: roleIds ? privateTo(roleIds) : [],
      ...wanted,
    }
    // whoever makes a channel for other people's roles sees it too, or nobody could arrange it
    const sees = (channelRights(community, channelId, who.accountId, made) & ChannelRight.view) !== 0
    const own = { kind: 'member' as const, targetId: who.accountId, allow: ChannelRight.view, deny: 0 }
    rows.put(channelScope(communityId, channelId), channel, channelId, sees ? made : withOverwrite(made, own))
    node.log(communityId, who.accountId, { action: 'channel_created', channelId })
    return channelId
  }

  node.change(core.createChannel, ({ communityId, name, encrypted, isPrivate, roleIds }, who) =>
    addChannel(
      communityId,
      who,
      { name: channelName(name), encrypted: encrypted || isPrivate },
      isPrivate ? roleIds : undefined,
    ),
  )

  /** With the first one comes a place for those who go away, so that nobody takes the only one for it. */
  node.change(core.createVoiceChannel, ({ communityId, name, isPrivate, roleIds }, who) => {
    const community = ownCommunity(communities, communityId, who)
    const isFirst = !community.get(away, '') && [...community.all(channel).values()].every(({ isVoice }) => !isVoice)
    const add = (given: string) =>
      addChannel(communityId, who, { name: channelName(given), isVoice: true }, isPrivate ? roleIds : undefined)
    const channelId = add(name)
    if (isFirst) rows.put(communityId, away, '', { channelId: add('AFK'), minutes: 60 })
    return channelId
  })

  /** Changes a channel that the person may manage. */
  const changeChannel = (communityId: string, channelId: string, who: SignedIn, changes: Partial<Channel>) => {
    const { community, place, scope } = seenChannel(node, communityId, channelId, who)
    demand(mayManageChannel(community, channelId, who.accountId))
    demandVoice(community, who)
    rows.put(scope, channel, channelId, { ...place, ...changes })
  }

  node.change(core.renameChannel, ({ communityId, channelId, name }, who) => {
    changeChannel(communityId, channelId, who, { name: channelName(name) })
    node.log(communityId, who.accountId, { action: 'channel_renamed', channelId })
  })

  node.change(core.setChannelTopic, ({ communityId, channelId, topic }, who) => {
    demand(topic.length <= longestTopic, 'A topic is at most 1024 characters.')
    changeChannel(communityId, channelId, who, { topic: topic.trim() })
    node.log(communityId, who.accountId, { action: 'topic', channelId })
  })

  node.change(core.setChannelKind, ({ communityId, channelId, kind }, who) => {
    changeChannel(communityId, channelId, who, { kind })
    node.log(communityId, who.accountId, { action: 'channel_kind', channelId, role: kind })
  })

  node.change(core.setSlowMode, ({ communityId, channelId, slowModeSeconds }, who) => {
    demand(slowModeSeconds <= longestSlowMode, 'Slow mode is at most 6 hours.')
    changeChannel(communityId, channelId, who, { slowModeSeconds })
    node.log(communityId, who.accountId, { action: 'slow_mode', channelId, number: slowModeSeconds })
  })

  node.change(core.moveChannel, ({ communityId, channelId, categoryId, position }, who) => {
    const community = managed(communities, communityId, who, 'manageChannels')
    const sees = (id: string) => mayInChannel(community, id, who.accountId, ChannelRight.view)
    const moved = community.get(channel, channelId)
    if (!moved || !sees(channelId)) return refuse(noChannel)
    demand(
      categoryId === undefined || community.get(category, String(categoryId)) !== undefined,
      'That category no longer exists.',
    )
    const ids = new Map([...community.all(channel)].map(([id, place]) => [place, id]))
    const others = [...ids.keys()]
      .filter((place) => place !== moved && place.categoryId === categoryId)
      .sort((a, b) => a.position - b.position)
    // the position counts the channels that the person sees
    const next = others.filter((place) => sees(ids.get(place) ?? ''))[position]
    for (const [place, position] of movedBefore(others, moved, next)) {
      const id = ids.get(place) ?? ''
      rows.put(channelScope(communityId, id), channel, id, { ...place, categoryId, position })
    }
    node.log(communityId, who.accountId, { action: 'layout' })
  })

  node.change(core.createCategory, ({ communityId, name }, who) => {
    const community = managed(communities, communityId, who, 'manageChannels')
    demandVoice(community, who)
    const known = categoriesInOrder(community)
    demand(known.length < mostCategories, 'A community can have at most 50 categories.')
    const categoryId = Math.max(0, ...known.map(([id]) => Number(id))) + 1
    const position = (known.at(-1)?.[1].position ?? -1) + 1
    rows.put(communityId, category, String(categoryId), { name: categoryName(name), position })
    node.log(communityId, who.accountId, { action: 'layout' })
    return categoryId
  })

  node.change(core.renameCategory, ({ communityId, categoryId, name }, who) => {
    const community = managed(communities, communityId, who, 'manageChannels')
    demandVoice(community, who)
    const known = community.get(category, String(categoryId)) ?? refuse('That category no longer exists.')
    rows.put(communityId, category, String(categoryId), { ...known, name: categoryName(name) })
    node.log(communityId, who.accountId, { action: 'layout' })
  })

  node.change(core.moveCategory, ({ communityId, categoryId, position }, who) => {
    const community = managed(communities, communityId, who, 'manageChannels')
    const moved = community.get(category, String(categoryId)) ?? refuse('That category no longer exists.')
    const ids = new Map(categoriesInOrder(community).map(([id, known]) => [known, id]))
    const others = [...ids.keys()].filter((known) => known !== moved)
    for (const [known, place] of movedBefore(others, moved, others[position])) {
      rows.put(communityId, category, ids.get(known) ?? '', { ...known, position: place })
    }
    node.log(communityId, who.accountId, { action: 'layout' })
  })

  node.remove(core.deleteCategory, ({ communityId, categoryId }, who) => {
    const community = managed(communities, communityId, who, 'manageChannels')
    const top = [...community.all(channel).values()].filter((place) => place.categoryId === undefined)
    let position = Math.max(-1, ...top.map((place) => place.position)) + 1
    for (const [id, place] of [...community.all(channel)].sort(([, a], [, b]) => a.position - b.position)) {
      if (place.categoryId !== categoryId) continue
      rows.put(channelScope(communityId, id), channel, id, { ...place, categoryId: undefined, position: position++ })
    }
    rows.remove(communityId, category, String(categoryId))
    node.log(communityId, who.accountId, { action: 'layout' })
  })
}
