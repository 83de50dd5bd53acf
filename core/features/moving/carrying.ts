/**
 * Copies a community to another node: files, rows and links. Each round copies what has changed since the last one, until
 * nothing has changed when the old node closes the community.
 */

import { communityStorage } from '../../../src/core_bridge/core'
import { CoreError, isRefusal } from '../../../src/core_bridge/native_core'
import type { Community } from '../../model/community'
import { ownersOf, profile } from '../../model/rows'
import type { NodeClient } from '../../page/node_client'
import { PieceSize } from '../../page/transfers'
import { noFile, readPiece } from '../../protocol/file_operations'
import {
  bringFile,
  bringLinks,
  bringRows,
  type CarriedFile,
  expectCommunity,
  listBelongings,
  moveAway,
  type Reached,
  takeLinks,
  takeRows,
} from '../../protocol/moving_operations'

const mostRounds = 100
/**
 * From this round on, `listBelongings` makes the old node refuse changes for a moment. Otherwise a busy community would never
 * be copied completely.
 */
const firstPausedRound = 2

/** Copies rows that were changed after the number `after`, up to `upTo`. */
const carryRows = async (from: NodeClient, to: NodeClient, communityId: string, after: number, upTo: number) => {
  let reached: Reached | undefined
  do {
    const answer = await from.ask(takeRows, { communityId, after, upTo, reached })
    if (answer.carried.length > 0) await to.change(bringRows, { communityId, carried: answer.carried })
    reached = answer.reached
  } while (reached)
}

const carryFile = async (
  from: NodeClient,
  to: NodeClient,
  communityId: string,
  file: CarriedFile,
  isRepeated = false,
): Promise<void> => {
  try {
    const pace = new PieceSize()
    for (let at = 0; at < file.size; ) {
      // without a message the node gives any file of the community
      const wanted = { communityId, fileId: file.id, from: at, messageId: '', channelId: '' }
      at += await pace.measure(async (most) => {
        const { piece } = await from.ask(readPiece, { ...wanted, most })
        await to.call(bringFile, { communityId, file, from: wanted.from, piece })
        return piece.length
      })
    }
  } catch (error) {
    // the file has just been deleted
    if (isRefusal(error, noFile)) return
    // the new node was restarted, and has lost the first pieces
    if (isRepeated || !isRefusal(error, 'bad file reference')) throw error
    await carryFile(from, to, communityId, file, true)
  }
}

/** Copies the community and closes it at the old node. If that fails, the old node accepts changes again at once. */
export const move = async (from: NodeClient, to: NodeClient, community: Community) => {
  try {
    await carryAll(from, to, community)
  } catch (error) {
    await from.ask(listBelongings, { communityId: community.id, pause: false }).catch(() => {})
    throw error
  }
}

const carryAll = async (from: NodeClient, to: NodeClient, community: Community) => {
  const { id: communityId, about } = community
  if (!about) throw new CoreError('unknown community')
  const profiles = [...ownersOf(about)].flatMap((id) => community.get(profile, id) ?? [])
  const storage = await from.ask(communityStorage, { communityId })
  await to.change(expectCommunity, { about: { ...about, keptBy: from.copy.address }, profiles, storage })
  const carriedFiles = new Set<string>()
  let carriedUpTo = 0
  for (let round = 0; round < mostRounds; round++) {
    const pause = round >= firstPausedRound
    const first = await from.ask(listBelongings, { communityId, pause, after: 0 })
    // files that come later belong to later rows, which the next round copies
    const { latest } = first
    for (let part = first; ; part = await from.ask(listBelongings, { communityId, pause, after: part.next })) {
      for (const file of part.files) {
        if (!carriedFiles.has(file.id)) await carryFile(from, to, communityId, file)
        carriedFiles.add(file.id)
      }
      if (part.next === undefined) break
    }
    await carryRows(from, to, communityId, carriedUpTo, latest)
    carriedUpTo = latest
    // invite links work at the new node too
    await to.change(bringLinks, { communityId, links: await from.ask(takeLinks, { communityId }) })
    if (await from.change(moveAway, { communityId, address: to.copy.address, upTo: latest })) return
  }
  throw new CoreError('roster kept changing; gave up')
}
