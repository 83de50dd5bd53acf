/**
 * Deletes keys that open nothing any more. Whenever people write after a channel's readers have changed, a new key is made. A
 * key is still needed if stored rows are sealed with it, if the present readers write with it, or if a needed key is sealed to
 * it.
 */
import { setImmediate as letOthersRun } from 'node:timers/promises'
import { decode } from '../../src/core_bridge/wire'
import type { Community } from '../model/community'
import { type Kind, officeScope, waitingScope } from '../model/kind'
import { channel, groupedKey, keyOfRow, presentKey, profile, sealedKey } from '../model/rows'
import { namesOfReaders } from './channel_keys'
import type { HomeNode } from './home_node'
import type { StoredRow } from './rows'

/** How many rows are checked in one go. Other requests are answered in between. */
const atOnce = 500
/** Fewer, because each key of a large channel has a box for every group. */
const groupedAtOnce = 20

interface Needed {
  /** What was stored after this change isn't checked, and stays. */
  readonly upTo: number
  readonly keys: Set<string>
}

/** Deletes the rows of a kind that aren't needed, part by part. */
const dropRows = async (
  { rows, changes }: HomeNode,
  scope: string,
  kind: Kind<unknown>,
  count: number,
  isNeeded: (row: StoredRow) => boolean,
) => {
  const dropAfter = (last: string) => {
    const some = rows.listAfter(scope, kind, last, count)
    for (const row of some) if (!isNeeded(row)) rows.drop(scope, kind, row.id)
    return some.length === count ? some.at(-1)?.id : undefined
  }
  let last: string | undefined = ''
  while (last !== undefined) {
    const from: string = last
    last = await changes.make(() => dropAfter(from))
  }
}

/** Deletes a community's unneeded keys from its office, and returns which keys are needed. */
const reviewKeys = async (node: HomeNode, community: Community): Promise<Needed> => {
  const { rows } = node
  const office = officeScope(community.id)
  const upTo = rows.latest
  /** The ids of the `presentKey` rows that are still needed. */
  const namesOfPresent = new Set<string>()
  for (const [channelId, { encrypted }] of [...community.all(channel)]) {
    if (encrypted) for (const name of namesOfReaders(community.readers(channelId))) namesOfPresent.add(name)
    await letOthersRun()
  }
  const keys = new Set<string>()
  // These rows first: pages find the keys to write with in them, so afterwards nothing new can be sealed with a former key.
  await dropRows(node, office, presentKey, atOnce, ({ id, value, changed }) => {
    const isPresent = changed > upTo || namesOfPresent.has(id)
    if (isPresent && value) keys.add(decode(presentKey.codec, value).keyId)
    return isPresent
  })
  for (const scope of rows.channelScopes(community.id)) {
    for (let change = 0, some = rows.sealedAfter(scope, 0, atOnce); some.length > 0; ) {
      for (const { sealedWith } of some) for (const keyId of sealedWith?.split(' ') ?? []) keys.add(keyId)
      change = some.at(-1)?.changed ?? change
      await letOthersRun()
      some = rows.sealedAfter(scope, change, atOnce)
    }
  }
  await dropRows(node, office, groupedKey, groupedAtOnce, ({ id, value, changed }) => {
    const isNeeded = changed > upTo || keys.has(id)
    if (isNeeded && value) for (const { holder } of decode(groupedKey.codec, value).boxes) keys.add(holder)
    return isNeeded
  })
  return { upTo, keys }
}

/** Checks the communities that were needed since the node was started: in all others nothing has changed. */
export const dropUnusedKeys = async (node: HomeNode) => {
  const needed = new Map<string, Needed>()
  const scopesWithKeys = new Set<string>()
  for (const community of node.communities.loaded) {
    // a community that is just being moved here gets its keys before the messages that need them
    const isKeptHere = community.about?.keptBy === ''
    if (!isKeptHere) continue
    needed.set(community.id, await reviewKeys(node, community))
    for (const userId of community.all(profile).keys()) {
      scopesWithKeys.add(userId)
      scopesWithKeys.add(waitingScope(community.id, userId))
    }
  }
  for (const scope of scopesWithKeys) {
    await dropRows(node, scope, sealedKey, atOnce, ({ id, value, changed }) => {
      const ofCommunity = value ? needed.get(decode(sealedKey.codec, value).communityId) : undefined
      return !ofCommunity || changed > ofCommunity.upTo || ofCommunity.keys.has(keyOfRow(id))
    })
  }
}
