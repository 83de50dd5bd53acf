/** A community's own emoji, stickers and sounds, and its picture. Like the community itself, its node can read them. */

import * as core from '../../../src/core_bridge/core'
import { readPictureHeader } from '../../../src/platform/picture_header'
import { may } from '../../model/community'
import { randomId } from '../../model/ids'
import { about } from '../../model/rows'
import { dayMs } from '../../model/times'
import type { SignedIn } from '../../node/connection'
import type { HomeNode } from '../../node/home_node'
import { demand, demandVoice, managed, ownCommunity, refuse } from '../../node/rules'
import { checkEmoji, emoji, isAlike, isEmojiName, mostOfAKind } from './model'

const largestPicture = 256 * 1024
const picturesADay = 5

export const serveEmoji = (node: HomeNode) => {
  const { rows, communities, files, rates } = node

  const managedEmoji = (communityId: string, who: SignedIn) => {
    const community = ownCommunity(communities, communityId, who)
    const isCommunity = community.about?.kind === 'community'
    demand(isCommunity && may(community, who.accountId, 'manageEmoji'), "You can't manage this community's emoji.")
    demandVoice(community, who)
    return community.all(emoji)
  }

  const checkName = (items: ReturnType<typeof managedEmoji>, kind: string, name: string) => {
    demand(isEmojiName(name), 'A name is 2 to 32 letters, digits or underscores.')
    const isTaken = [...items.values()].some((item) => item.kind === kind && item.name === name)
    demand(!isTaken, 'This community already has one with that name.')
  }

  node.change(core.addCommunityEmoji, ({ communityId, kind, name, bytes }, who) => {
    const items = managedEmoji(communityId, who)
    checkName(items, kind, name)
    const id = randomId()
    const item = { kind, name, animated: checkEmoji(kind, bytes), fileId: randomId() }
    const alike = [...items.values()].filter((other) => isAlike(item, other))
    demand(alike.length < mostOfAKind, 'A community can have at most 50 of each kind. Remove one first.')
    files.put({ id: item.fileId, communityId, channelId: '', accountId: who.accountId, belongsTo: id }, bytes)
    rows.put(communityId, emoji, id, item)
    return id
  })

  node.change(core.renameCommunityEmoji, ({ communityId, itemId, name }, who) => {
    const items = managedEmoji(communityId, who)
    const known = items.get(itemId) ?? refuse('That emoji was removed.')
    if (known.name === name) return
    checkName(items, known.kind, name)
    rows.put(communityId, emoji, itemId, { ...known, name })
  })

  node.remove(core.removeCommunityEmoji, ({ communityId, itemId }, who) => {
    // other pictures of the community aren't theirs to remove
    if (!managedEmoji(communityId, who).has(itemId)) return
    rows.remove(communityId, emoji, itemId)
    files.detach(communityId, '', itemId)
  })

  node.change(core.setCommunityIcon, ({ communityId, picture }, who) => {
    const community = managed(communities, communityId, who, 'manageChannels')
    const known = community.about ?? refuse('unknown community')
    if (picture) {
      demandVoice(community, who)
      demand(picture.length <= largestPicture, 'pictures are at most 256 KB')
      demand(readPictureHeader(picture) !== undefined, 'bad picture')
      const tooOften = 'you can change pictures 5 times a day; try again tomorrow'
      rates.demand(`${who.accountId} pictures`, picturesADay, dayMs, tooOften)
    }
    files.detach(communityId, '', communityId)
    const id = picture ? randomId() : ''
    if (picture)
      files.put({ id, communityId, channelId: '', accountId: who.accountId, belongsTo: communityId }, picture)
    rows.put(communityId, about, communityId, { ...known, picture: id })
    node.log(communityId, who.accountId, { action: 'picture' })
  })
}
