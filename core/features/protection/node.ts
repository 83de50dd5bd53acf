/** Protects communities by what the node can see in encrypted channels too: who joins, and how often members write. */
import * as core from '../../../src/core_bridge/core'
import { part } from '../../../src/platform/part'
import { authorNow, type Community } from '../../model/community'
import { officeScope } from '../../model/kind'
import { filters, filtersOf, joinWaitOf, protection, protectionOf } from '../../model/protection'
import { firstSeen, member } from '../../model/rows'
import { dayMs, minuteMs } from '../../model/times'
import { durationText } from '../../model/waits'
import type { SignedIn } from '../../node/connection'
import { type Inside, whoMay, whoOwns } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { repeatEvery } from '../../node/repeat_every'
import { demand } from '../../node/rules'
import { shortLinksOf } from '../discovery/short_links'

const mostWords = 200
const longestWord = 60
const mostDays = 365

/** Fails for people who aren't members, in raid mode and while invitations are paused. */
export const demandOpenDoors = (community: Community, accountId: string) => {
  const { paused, raid } = protectionOf(community)
  const isMember = community.get(member, accountId) !== undefined
  demand(isMember || !(paused || raid), "this community isn't taking new members right now; try again later")
}

interface Written {
  /** The channel and the message's id, which pages choose: an altered one may use the same in many channels. */
  readonly message: string
  readonly at: number
  readonly mentions: number
}

/** Counts what members have written within the last minute, and refuses more than the community allows. */
class Limits {
  readonly #written = new Map<string, readonly Written[]>()

  constructor(private readonly node: HomeNode) {}

  /**
   * Counts a message, or fails if it is one too many. A message that is sent again counts once. `mentions` is 0 in encrypted
   * channels, where the node can't read them.
   */
  demand(community: Community, channelId: string, accountId: string, messageId: string, mentions: number) {
    const settings = protectionOf(community)
    const { isFree: isExempt, joinedAt } = authorNow(community, channelId, accountId)
    if (!community.get(protection, '') || isExempt) return
    const now = Date.now()
    const joinWait = joinedAt + joinWaitOf(settings) * minuteMs - now
    demand(joinWait <= 0, `new members can't post here right away; you can post in ${durationText(joinWait)}`)
    const firstSeenAt = this.node.rows.read(officeScope(accountId), firstSeen, '')?.at ?? 0
    const ageWait = firstSeenAt + settings.accountDays * dayMs - now
    demand(ageWait <= 0, `this community doesn't let new accounts post yet; you can post in ${durationText(ageWait)}`)

    const who = `${community.id}/${accountId}`
    const message = `${channelId}/${messageId}`
    const isRecent = ({ at }: Written) => at <= now && at > now - minuteMs
    const recent = (this.#written.get(who) ?? []).filter((one) => one.message !== message && isRecent(one))
    const wait = durationText((recent[0]?.at ?? now) + minuteMs - now)
    const { perMinute, mentionsPerMinute } = settings
    const tooMany = `this community allows ${perMinute} messages a minute; you can send again in ${wait}` as const
    demand(perMinute === 0 || recent.length < perMinute, tooMany)
    const mentioned = recent.reduce((sum, one) => sum + one.mentions, mentions)
    const mayMention = mentions === 0 || mentionsPerMinute === 0 || mentioned <= mentionsPerMinute
    demand(mayMention, `too many mentions; you can mention people again in ${wait}`)
    this.#written.set(who, [...recent, { message, at: now, mentions }])
  }

  forgetOld() {
    const before = Date.now() - minuteMs
    for (const [who, written] of this.#written) {
      if ((written.at(-1)?.at ?? 0) < before) this.#written.delete(who)
    }
  }
}

export const limitsOf = part((node: HomeNode) => new Limits(node))

export const serveProtection = (node: HomeNode) => {
  repeatEvery(10 * minuteMs, () => limitsOf(node).forgetOld())

  const protect = ({ community }: Inside, who: SignedIn, changes: Partial<core.ProtectionView>) => {
    demand(community.about?.kind === 'community')
    const before = protectionOf(community)
    const after = { ...before, ...changes }
    demand(after.accountDays <= mostDays, 'Choose at most 365 days.')
    node.rows.put(community.id, protection, '', after)
    // in the log, 1 means that raid mode was turned on, 2 that it was turned off, and 0 that something else changed
    const number = after.raid === before.raid ? 0 : after.raid ? 1 : 2
    node.log(community.id, who.accountId, { action: 'protection', number })
  }
  const whoManages = whoMay('manageChannels')
  node.change(core.setProtection, whoManages, ({ protection }, inside, who) => protect(inside, who, protection))
  node.change(core.setRaidMode, whoManages, ({ raid }, inside, who) => protect(inside, who, { raid }))

  const whoFilters = whoOwns("Only the community's owner can change the word and link filters.")
  node.change(core.setFilters, whoFilters, ({ filters: wanted }, { community }, who) => {
    const { words, hide, links, linkDays, blockInvites } = wanted
    demand(words.length <= mostWords, 'The word filter holds at most 200 words.')
    const areShort = words.every((word) => word.length <= longestWord)
    demand(areShort, 'A filtered word or phrase is at most 60 characters.')
    demand(linkDays <= mostDays, 'Choose at most 365 days.')
    const before = filtersOf(community)
    const sameLinks = before.links === links && before.linkDays === linkDays && before.blockInvites === blockInvites
    // new rules for links don't hide earlier messages
    const linksSince = sameLinks ? before.linksSince : Date.now()
    // former short links too, since people may still post them
    const shortLinks = [...new Set([...before.shortLinks, ...shortLinksOf(node, community.id)])]
    node.rows.put(community.id, filters, '', { words, hide, links, linkDays, blockInvites, linksSince, shortLinks })
    node.log(community.id, who.accountId, { action: 'filters' })
  })
}
