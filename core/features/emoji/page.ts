/** Serves a community's own emoji, stickers and sounds, and its picture. */

import * as core from '../../../src/core_bridge/core'
import { CoreError, type Refusal } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { splitFileName } from '../../../src/platform/file_name'
import { may } from '../../model/community'
import { textContent } from '../../model/rows'
import { demandAttaching } from '../../page/attaching'
import { fitPicture, type PictureNeeds, pictureRefusals, stillOf } from '../../page/fit_picture'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'
import { fetchCommunityFile } from '../files/own'
import { post } from '../files/page'
import { checkFilters } from '../messages/page'
import { equipmentOf } from '../voice/equipment'
import {
  countTogether,
  type Emoji,
  emoji,
  formOf,
  isEmojiName,
  longestEmojiName,
  mostOfAKind,
  unreadablePicture,
} from './model'

/**
 * `mostBytes` has to stay within `largestPicture`, which the node checks when it stores the
 * picture.
 */
const iconNeeds: PictureNeeds = {
  mostWidth: 512,
  mostHeight: 512,
  mostBytes: 256 * 1024,
  square: 'cut',
  ...pictureRefusals,
}

/**
 * Fills the fields that `countTogether` doesn't look at, so that each sort below is a complete
 * `Emoji` to compare with.
 */
const noItem = { animated: false, name: '', fileId: '' }
/** An item of each sort that has a limit of its own. */
const limitedSorts: readonly Emoji[] = [
  { ...noItem, kind: 'emoji' },
  { ...noItem, kind: 'emoji', animated: true },
  { ...noItem, kind: 'sticker' },
  { ...noItem, kind: 'sound' },
]

/**
 * Finds the item in the session's community and fetches its file by file id. It accepts an item of
 * any kind, so it serves pictures and sounds alike; the caller gives the refusal for an id that no
 * longer exists.
 */
export const fetchItem = (session: Session, communityId: string, itemId: string, gone: Refusal) => {
  const place = session.community(communityId)
  const item = place.community.get(emoji, itemId)
  if (!item) throw new CoreError(gone)
  return fetchCommunityFile(session, place, item.fileId)
}

export const serveEmoji = (table: OperationTable<Session>) => {
  // `used` and `limits` both follow the order of `limitedSorts`: still emoji, animated emoji,
  // stickers, sounds. With 12 still and 3 animated emoji and one sound, `used` is [12, 3, 0, 1]
  // and `limits` is 50 four times.
  table.serve(core.communityEmojis, ({ communityId }, session) => {
    const { community } = session.community(communityId)
    const items = [...community.all(emoji)]
    return {
      items: items.map(([id, { kind, name, animated }]) => ({ id, kind, name, animated })),
      canManage: may(community, session.me, 'manageEmoji'),
      available: community.about?.kind === 'community',
      used: limitedSorts.map((one) => items.filter(([, item]) => countTogether(one, item)).length),
      limits: limitedSorts.map(() => mostOfAKind),
    }
  })

  table.serve(core.emojiPicture, async ({ communityId, itemId, still }, session) => {
    const picture = await fetchItem(session, communityId, itemId, 'That emoji was removed.')
    return still ? stillOf(picture) : picture
  })

  // If there are no speakers, the optional call skips its argument too, so the sound isn't even
  // fetched.
  table.serve(core.soundboardPreview, async ({ communityId, soundId }, session) =>
    equipmentOf(session).speakers?.play(
      await fetchItem(session, communityId, soundId, 'That file is no longer there.'),
    ),
  )

  // Pictures are fitted before they are sent, within the same `formOf` limits that the node
  // applies in `checkEmoji`. An emoji is thus fitted to 128 by 128 pixels and 256 KB, a sticker to
  // 320 by 320 and 512 KB.
  table.serve(core.addCommunityEmoji, async ({ bytes, ...item }, session) => {
    const node = session.keeper(item.communityId)
    const { side, mostBytes } = formOf(item.kind)
    // Sounds have no side and go to the node unchanged; it checks their size, format and length.
    if (side === undefined) return node.change(core.addCommunityEmoji, { ...item, bytes })
    const { content } = await fitPicture(bytes, {
      mostWidth: side,
      mostHeight: side,
      mostBytes,
      square: 'whole',
      longest: { frames: 300, refusal: 'The animation is too long: at most 300 frames.' },
      unreadable: unreadablePicture,
      tooBig: `The file is too big, even made smaller: at most ${mostBytes / 1024} KB.`,
    })
    return node.change(core.addCommunityEmoji, { ...item, bytes: content })
  })

  forwardToCommunity(table, core.renameCommunityEmoji, core.removeCommunityEmoji)

  // This and the next answer come from the rules that the node applies too, so a name accepted
  // here is refused there only if it is taken.
  table.serve(core.maxEmojiName, () => longestEmojiName)
  table.serve(core.emojiNameOk, ({ name }) => isEmojiName(name))
  // Suggests a name from a file's name: accents are split off and dropped, each run of other
  // characters becomes one underscore, and one at either end goes. The stem `Café  noir!` becomes
  // `Cafe_noir`. The result can still be too short for `isEmojiName`, for instance if the stem has
  // no Latin letters or digits.
  table.serve(core.emojiNameFromFile, ({ fileName }) =>
    splitFileName(fileName)
      .stem.normalize('NFKD')
      .replace(/\p{M}/gu, '')
      .replace(/[^A-Za-z0-9]+/g, '_')
      .replace(/^_|_$/g, '')
      .slice(0, longestEmojiName),
  )

  table.serve(core.sendSticker, async ({ communityId, channelId, stickerId }, session) => {
    const place = session.channel(communityId, channelId)
    demandAttaching(session, place, "You can't post stickers in this channel.")
    const item = place.community.get(emoji, stickerId)
    // Covers both a missing item and one of another kind, so the id of an emoji or sound can't be
    // posted as a sticker.
    if (item?.kind !== 'sticker') throw new CoreError('That sticker was removed.')
    const sticker = { id: stickerId, name: item.name }
    // The filters get the sticker's name as well as its id, and run before anything is posted.
    checkFilters(session, place, { text: '', sticker })
    await post(session, place, `sticker ${stickerId}`, { ...textContent(''), sticker })
  })

  table.serve(core.communityIcon, async ({ communityId }, session) => {
    const place = session.community(communityId)
    const picture = place.community.about?.picture
    return picture ? fetchCommunityFile(session, place, picture) : undefined
  })

  table.serve(core.setCommunityIcon, async ({ communityId, picture }, session) => {
    const node = session.keeper(communityId)
    // Without a picture, `undefined` passes through unfitted, and the node then removes the
    // current one.
    const fitted = picture && (await fitPicture(picture, iconNeeds)).content
    await node.change(core.setCommunityIcon, { communityId, picture: fitted })
  })
}
