/** Making and changing communities, their categories and channels. */

import * as core from '../../../src/core_bridge/core'
import {
  byPosition,
  ChannelRight,
  type Community,
  categoriesInOrder,
  channelRights,
  mayInChannel,
  privateTo,
  withOverwrite,
} from '../../model/community'
import { newOpenChannelId, randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { awayChannel, type Channel, category, channel, type LogEntry, newChannel, role } from '../../model/rows'
import type { SignedIn } from '../../node/connection'
import {
  anybody,
  type Inside,
  type SeenChannel,
  unlessInTimeout,
  whoManagesChannel,
  whoMay,
  whoOwns,
} from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { checkedName, demand, refuse } from '../../node/rules'
import { longestCategoryName, longestSlowMode, longestTopic, mostChannels } from './model'
import { movedBefore } from './order'

const channelName = (name: string) => checkedName(name, 100, 'A channel name is 1 to 100 characters.')
/**
 * The text repeats the limit as a number, so both must be changed together. The same goes for the
 * texts about topics, slow mode and the number of categories below.
 */
const categoryName = (name: string) => checkedName(name, longestCategoryName, 'A category name is 1 to 40 characters.')
const longestCommunityName = 100
const mostCategories = 50
/** About how much memory it takes that a channel is open to a role. */
const roleBytes = 100

/**
 * Registers each operation with a guard that decides who may use it. What the guard finds, such as
 * the community or the channel with its row, is handed to the handler after the arguments.
 * Handlers check the input first, then write rows, then add an entry to the community's log, so a
 * refused change leaves no entry.
 */
export const serveChannels = (node: HomeNode) => {
  const { rows, people } = node

  node.change(core.createCommunity, anybody, ({ name }, who) => {
    const { accountId } = who
    node.limitNewCommunity(who)
    node.limitProfileMemory(who)
    const checked = checkedName(name, longestCommunityName, `A name is 1 to ${longestCommunityName} characters.`)
    // the community's id is made of this
    const seed = `${accountId} ${randomId()}`
    const everyoneMay = { send: true, invite: true }
    const communityId = people.create({ kind: 'community', seed, ownerId: accountId, name: checked }, everyoneMay)
    node.log(communityId, accountId, { action: 'created' })
    return communityId
  })

  node.remove(core.deleteCommunity, whoOwns('only the owner can delete the community'), (_args, { community }) =>
    people.dissolve(community),
  )

  const whoArranges = whoMay('manageChannels')

  /** The position after the last channel without a category. */
  const nextPosition = (community: Community) => {
    // Channels in categories are left out because positions are compared only within one category.
    // Positions can be fractions after a move: with channels at 0 and 1.5 the next one gets 2.5.
    // With none, the -1 below leads to 0.
    const uncategorized = [...community.all(channel).values()].filter(({ categoryId }) => categoryId === undefined)
    return Math.max(-1, ...uncategorized.map(({ position }) => position)) + 1
  }

  // Both kinds of channels are created here. If `onlyForRoles` is undefined, the channel gets no
  // restriction of its own; an empty list makes it private without opening it to a role.
  const addChannel = (
    { community }: Inside,
    who: SignedIn,
    wanted: Partial<Channel>,
    onlyForRoles: readonly number[] | undefined,
  ) => {
    // Duplicates would count twice in the memory limit and repeat an overwrite: [3, 3, 5] becomes
    // two roles, which is 200 bytes.
    const roleIds = onlyForRoles && [...new Set(onlyForRoles)]
    const rolesExist = roleIds?.every((id) => community.get(role, String(id)) !== undefined) ?? true
    demand(rolesExist, 'That role no longer exists.')
    // The thousandth channel is still accepted, the next one is refused.
    demand(community.all(channel).size < mostChannels, 'too large')
    // a community may have a thousand roles, and as many channels
    node.limitMemory(who, roleBytes * (roleIds?.length ?? 0))
    // `wanted` is spread last, so its fields win over the defaults, the position and the
    // overwrites.
    const created: Channel = {
      ...newChannel,
      position: nextPosition(community),
      overwrites: roleIds ? privateTo(roleIds) : [],
      ...wanted,
    }
    // the id shows whether a channel is encrypted, so that nobody can change that later
    const channelId = created.encrypted ? randomId() : newOpenChannelId()
    // the creator can see the channel even if it is for other roles only: otherwise nobody could change it
    const sees = (channelRights(community, channelId, who.accountId, created) & ChannelRight.view) !== 0
    // Gives the one right to view and takes none away. It is added only if the roles of the
    // creator don't already let them see the channel.
    const forCreator = { kind: 'member' as const, targetId: who.accountId, allow: ChannelRight.view, deny: 0 }
    rows.put(
      channelScope(community.id, channelId),
      channel,
      channelId,
      sees ? created : withOverwrite(created, forCreator),
    )
    node.log(community.id, who.accountId, { action: 'channel_created', channelId })
    return channelId
  }

  node.change(
    core.createChannel,
    unlessInTimeout(whoArranges),
    ({ name, encrypted, isPrivate, roleIds }, inside, who) => {
      // A private channel is encrypted even if the request says otherwise. This also decides which
      // kind of id it gets.
      const wanted = { name: channelName(name), encrypted: encrypted || isPrivate }
      // Roles sent along with a channel that isn't private are ignored.
      return addChannel(inside, who, wanted, isPrivate ? roleIds : undefined)
    },
  )

  /**
   * Creates an AFK channel with a community's first voice channel, so that people don't choose their only voice channel for it.
   */
  node.change(core.createVoiceChannel, unlessInTimeout(whoArranges), ({ name, isPrivate, roleIds }, inside, who) => {
    const { community } = inside
    // Has to be worked out before the channel is added, as that one would count as a voice channel
    // itself. In a community without channels `every` is true, so the first one there counts too.
    const isFirst =
      !community.get(awayChannel, '') && [...community.all(channel).values()].every(({ isVoice }) => !isVoice)
    // Used for both channels, so the AFK channel is open to the same roles as the one that was
    // asked for.
    const add = (given: string) =>
      addChannel(inside, who, { name: channelName(given), isVoice: true }, isPrivate ? roleIds : undefined)
    const channelId = add(name)
    if (isFirst) rows.put(community.id, awayChannel, '', { channelId: add('AFK'), minutes: 60 })
    return channelId
  })

  // Writes the whole row again: fields that `changes` doesn't name keep the values of the row that
  // the guard found.
  const changeChannel = (
    { community, channelId, row, scope }: SeenChannel,
    who: SignedIn,
    changes: Partial<Channel>,
    entry: Partial<LogEntry>,
  ) => {
    rows.put(scope, channel, channelId, { ...row, ...changes })
    node.log(community.id, who.accountId, { channelId, ...entry })
  }

  node.change(core.renameChannel, unlessInTimeout(whoManagesChannel), ({ name }, seen, who) =>
    changeChannel(seen, who, { name: channelName(name) }, { action: 'channel_renamed' }),
  )

  node.change(core.setChannelTopic, unlessInTimeout(whoManagesChannel), ({ topic }, seen, who) => {
    // The length is checked before trimming, so spaces at the ends count towards the limit.
    demand(topic.length <= longestTopic, 'A topic is at most 1024 characters.')
    changeChannel(seen, who, { topic: topic.trim() }, { action: 'topic' })
  })

  // the log has no field for a channel's kind, so `role` holds it
  node.change(core.setChannelKind, unlessInTimeout(whoManagesChannel), ({ kind }, seen, who) =>
    changeChannel(seen, who, { kind }, { action: 'channel_kind', role: kind }),
  )

  node.change(core.setSlowMode, unlessInTimeout(whoManagesChannel), ({ slowModeSeconds }, seen, who) => {
    // The limit is in seconds: 21600 is accepted and is exactly 6 hours, 21601 is refused.
    demand(slowModeSeconds <= longestSlowMode, 'Slow mode is at most 6 hours.')
    changeChannel(seen, who, { slowModeSeconds }, { action: 'slow_mode', number: slowModeSeconds })
  })

  node.change(core.moveChannel, whoManagesChannel, ({ categoryId, position }, { community, channelId, row }, who) => {
    // No category at all is a valid target: the channel then stands outside the categories.
    demand(
      categoryId === undefined || community.get(category, String(categoryId)) !== undefined,
      'That category no longer exists.',
    )
    // The channels of the target category in order, without the moved one. It is left out because
    // `movedBefore` expects the list without it, also when the channel stays in its category.
    const others = [...community.all(channel)]
      .filter(([id, other]) => id !== channelId && other.categoryId === categoryId)
      .sort(byPosition)
    // `position` counts only the channels that the person can see
    const seen = others.filter(([id]) => mayInChannel(community, id, who.accountId, ChannelRight.view))
    // With general, hidden and news in `others`, somebody who can't see hidden has general and
    // news in `seen`. Position 1 then means news, and the channel lands between hidden and news.
    // `seen` must hold the very entries of `others`, because `movedBefore` looks for the neighbour
    // by identity. A position beyond the list gives undefined, which means the end.
    for (const [id, changed] of movedBefore(others, [channelId, { ...row, categoryId }], seen[position]))
      rows.put(channelScope(community.id, id), channel, id, changed)
    node.log(community.id, who.accountId, { action: 'layout' })
  })

  node.change(core.createCategory, unlessInTimeout(whoArranges), ({ name }, { community }, who) => {
    const categories = categoriesInOrder(community)
    demand(categories.length < mostCategories, 'A community can have at most 50 categories.')
    // One more than the highest id in use, starting at 1: ids 1 and 3 lead to 4. Once the highest
    // is deleted, its number is given out again. No old channel turns up in the new category,
    // because `deleteCategory` takes the channels out.
    const categoryId = Math.max(0, ...categories.map(([id]) => Number(id))) + 1
    // The list is sorted, so its last entry has the highest position. The first category gets 0.
    const position = (categories.at(-1)?.[1].position ?? -1) + 1
    rows.put(community.id, category, String(categoryId), { name: categoryName(name), position })
    node.log(community.id, who.accountId, { action: 'layout' })
    return categoryId
  })

  node.change(core.renameCategory, unlessInTimeout(whoArranges), ({ categoryId, name }, { community }, who) => {
    // The old row is needed for its position, which the new row below takes over.
    const renamed = community.get(category, String(categoryId)) ?? refuse('That category no longer exists.')
    rows.put(community.id, category, String(categoryId), { ...renamed, name: categoryName(name) })
    node.log(community.id, who.accountId, { action: 'layout' })
  })

  node.change(core.moveCategory, whoArranges, ({ categoryId, position }, { community }, who) => {
    const movedId = String(categoryId)
    const moved = community.get(category, movedId) ?? refuse('That category no longer exists.')
    // `position` counts the categories without the moved one. Moving A in A, B, C to position 1
    // leaves B and C, so A goes before C and the order becomes B, A, C. Unlike channels,
    // categories aren't filtered by what the person can see.
    const others = categoriesInOrder(community).filter(([id]) => id !== movedId)
    for (const [id, changed] of movedBefore(others, [movedId, moved], others[position]))
      rows.put(community.id, category, id, changed)
    node.log(community.id, who.accountId, { action: 'layout' })
  })

  node.remove(core.deleteCategory, whoArranges, ({ categoryId }, { community }, who) => {
    // Taken once and then counted up for each channel: if the last channel without a category is
    // at 2, those from this category get 3, 4 and so on.
    let position = nextPosition(community)
    // Sorting first keeps the channels of the category in their order. Those of other categories
    // are skipped, so how they mix in here doesn't matter.
    for (const [id, row] of [...community.all(channel)].sort(byPosition)) {
      if (row.categoryId !== categoryId) continue
      rows.put(channelScope(community.id, id), channel, id, { ...row, categoryId: undefined, position: position++ })
    }
    // Removes only the category. By now the loop has written all its channels without it, so none
    // refers to an id that is gone.
    rows.remove(community.id, category, String(categoryId))
    node.log(community.id, who.accountId, { action: 'layout' })
  })
}
