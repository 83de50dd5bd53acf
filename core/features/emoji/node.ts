/** Stores a community's own emoji, stickers and sounds, and its picture. They aren't encrypted: the node can read them. */

import * as core from '../../../src/core_bridge/core'
import { readPictureHeader } from '../../../src/platform/picture_header'
import { randomId } from '../../model/ids'
import { about } from '../../model/rows'
import { dayMs } from '../../model/times'
import { noChannel } from '../../node/files'
import { type Inside, unlessInTimeout, whoMay } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand, refuse } from '../../node/rules'
import { checkEmoji, countTogether, emoji, isEmojiName, mostOfAKind } from './model'

/**
 * Must not fall below `mostBytes` of `iconNeeds` on the page, or pictures that the page has fitted
 * would be refused here.
 */
const largestPicture = 256 * 1024
const picturesADay = 5

const whoManages = unlessInTimeout(whoMay('manageEmoji', "You can't manage this community's emoji."))

export const serveEmoji = (node: HomeNode) => {
  const { rows, files, rates } = node

  // Names are unique within a kind, not across kinds: an emoji and a sticker may both be called
  // `wave`. The comparison is case-sensitive, so `Wave` and `wave` can exist side by side.
  const checkName = ({ community }: Inside, kind: string, name: string) => {
    demand(isEmojiName(name), 'A name is 2 to 32 letters, digits or underscores.')
    const isTaken = [...community.all(emoji).values()].some((item) => item.kind === kind && item.name === name)
    demand(!isTaken, 'This community already has one with that name.')
  }

  node.change(core.addCommunityEmoji, whoManages, ({ kind, name, bytes }, inside, { accountId }) => {
    const { community } = inside
    checkName(inside, kind, name)
    // Whether the item is animated comes from its content, not from the request, because that
    // decides which limit it counts towards below.
    const { mayBeAnimated } = checkEmoji(kind, bytes)
    const id = randomId()
    const item = { kind, name, animated: mayBeAnimated, fileId: randomId() }
    // For a still emoji this counts the other still emoji, so 50 animated ones don't get in its
    // way. With 49 counted the new one fits; with 50 it is refused.
    const counted = [...community.all(emoji).values()].filter((other) => countTogether(item, other))
    demand(counted.length < mostOfAKind, 'A community can have at most 50 of each kind. Remove one first.')
    // The file belongs to the item's id, by which `removeCommunityEmoji` later finds it.
    const file = { id: item.fileId, communityId: community.id, channelId: noChannel, accountId, belongsTo: id }
    files.put(file, bytes)
    rows.put(community.id, emoji, id, item)
    return id
  })

  node.change(core.renameCommunityEmoji, whoManages, ({ itemId, name }, inside) => {
    const { community } = inside
    const before = community.get(emoji, itemId) ?? refuse('That emoji was removed.')
    // Without this, `checkName` would find the item itself and refuse its own name as taken.
    if (before.name === name) return
    checkName(inside, before.kind, name)
    rows.put(community.id, emoji, itemId, { ...before, name })
  })

  node.remove(core.removeCommunityEmoji, whoManages, ({ itemId }, { community }) => {
    // the id could name another file of the community, such as its picture: only emoji may be removed here
    if (!community.get(emoji, itemId)) return
    rows.remove(community.id, emoji, itemId)
    files.removeAttached(community.id, noChannel, itemId)
  })

  node.change(core.setCommunityIcon, unlessInTimeout(whoMay('manageChannels')), ({ picture }, { community }, who) => {
    const communityId = community.id
    const before = community.about ?? refuse('unknown community')
    if (picture) {
      demand(picture.length <= largestPicture, 'pictures are at most 256 KB')
      demand(readPictureHeader(picture) !== undefined, 'bad picture')
      const tooOften = 'you can change pictures 5 times a day; try again tomorrow'
      // Comes after the checks of size and format, so a refused picture doesn't use up one of the
      // five. Removing the picture isn't counted.
      rates.demand(`${who.accountId} pictures`, picturesADay, dayMs, tooOften)
    }
    // The picture's file belongs to the community's own id. This also runs when no new picture is
    // given, which is how a picture is removed.
    files.removeAttached(communityId, noChannel, communityId)
    const id = picture ? randomId() : ''
    if (picture)
      files.put({ id, communityId, channelId: noChannel, accountId: who.accountId, belongsTo: communityId }, picture)
    rows.put(communityId, about, communityId, { ...before, picture: id })
    node.log(communityId, who.accountId, { action: 'picture' })
  })
}
