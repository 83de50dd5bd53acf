/**
 * What a page doesn't take from a node, whoever runs it: a community that isn't what it began as, an encrypted channel that
 * is open now, and profiles that their accounts didn't sign or have signed anew since.
 */
import { decode } from '../../src/core_bridge/wire'
import type { Community } from '../model/community'
import { idFromBytes, isOpenId } from '../model/ids'
import { digest } from '../model/keys'
import { openProfile } from '../model/profile'
import { type About, about, beginningOf, channel, profile } from '../model/rows'
import type { NewRow } from '../protocol/node_operations'

export const communityIdOf = async (known: Pick<About, 'kind' | 'seed'>) =>
  idFromBytes(await digest(new TextEncoder().encode(beginningOf(known))))

const isNewest = async (id: string, value: Uint8Array, community: Community | undefined) => {
  const opened = await openProfile(decode(profile.codec, value)).catch(() => undefined)
  return opened?.id === id && opened.profile.number >= (community?.get(profile, id)?.profile.number ?? 0)
}

/** `community` is what the page knows of it so far. */
export const isGenuine = async ({ kind, id, value }: NewRow, community: Community | undefined) => {
  switch (kind) {
    case profile.number:
      return value !== undefined && isNewest(id, value, community)
    case about.number:
      return !value || id === (await communityIdOf(decode(about.codec, value)))
    case channel.number: {
      if (!value) return true
      const { encrypted } = decode(channel.codec, value)
      return encrypted !== isOpenId(id) && (encrypted || community?.about?.kind === 'community')
    }
    default:
      return true
  }
}
