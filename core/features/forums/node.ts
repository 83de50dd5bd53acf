/** Stores the tags of forums. Which post has which tag is part of the post, which only pages read. */
import * as core from '../../../src/core_bridge/core'
import { mostTags } from '../../model/rows'
import { unlessInTimeout, whoManagesChannel } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { checkedName, demand } from '../../node/rules'
import { forumTag, longestTag } from './model'

const tagName = (name: string) => checkedName(name, longestTag, 'A tag is 1 to 20 characters.')

/** How many tag rows of a forum are read at most, those of removed tags included. */
const mostEver = 100_000

export const serveForums = (node: HomeNode) => {
  const { rows } = node

  // `known` has the tags that the dialog began with. Only differences from them are applied, so that other people's changes
  // stay.
  node.change(core.setForumTags, unlessInTimeout(whoManagesChannel), ({ tagIds, tagNames, known }, seen, who) => {
    const { community, channelId, scope } = seen
    const tooMany = 'A forum has at most 20 tags.'
    demand(
      [tagIds, tagNames, known].every(({ length }) => length <= mostTags),
      tooMany,
    )
    const before = new Map(known.map(({ id, name }) => [id, name]))
    for (const id of before.keys()) if (!tagIds.includes(id)) rows.remove(scope, forumTag, String(id))
    // posts may still have tags that were removed, so their numbers aren't used again
    let last = Math.max(0, ...rows.listAfter(scope, forumTag, '', mostEver).map(({ id }) => Number(id)))
    tagNames.forEach((name, i) => {
      const id = tagIds[i]
      if (id === undefined) rows.put(scope, forumTag, String(++last), { name: tagName(name) })
      else if (name !== before.get(id) && rows.read(scope, forumTag, String(id)))
        rows.put(scope, forumTag, String(id), { name: tagName(name) })
    })
    demand(rows.list(scope, forumTag).length <= mostTags, tooMany)
    node.log(community.id, who.accountId, { action: 'forum_tags', channelId })
  })
}
