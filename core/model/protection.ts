/**
 * How a community protects itself from raids, and from unwanted words and links. The node enforces what it can check without
 * reading messages. The rest is done by pages: the author's page refuses what the readers' pages would hide.
 */
import type { ProtectionView } from '../../src/core_bridge/core'
import type { Refusal } from '../../src/core_bridge/native_core'
import { bool, emptyOf, list, oneOf, text, u32, u64, type Value } from '../../src/core_bridge/wire'
import type { Community } from './community'
import { field, growing } from './growing'
import { randomId } from './ids'
import { kind } from './kind'
import { countMentions } from './mentions'
import { type Author, member } from './rows'
import { type Readable, searchedText, withoutPiledAccents, wordEdge } from './searched'
import { dayMs } from './times'

/** `ProtectionView` says what the fields mean. */
const Protection = growing({
  perMinute: field(1, u32),
  mentionsPerMessage: field(2, u32),
  mentionsPerMinute: field(3, u32),
  joinWait: field(4, u32),
  accountDays: field(5, u32),
  paused: field(6, bool),
  raid: field(7, bool),
  alertJoins: field(8, u32),
  alertMinutes: field(9, u32, 10),
  unused10: field(10, bool),
})
/** A community has one row of this kind, and one of `filters`, as soon as somebody has changed the settings. */
export const protection = kind(38, 'community', Protection)

const Filters = growing({
  words: field(1, list(text)),
  hide: field(2, bool),
  links: field(3, oneOf('all', 'members', 'none')),
  linkDays: field(4, u32),
  blockInvites: field(5, bool),
  /** When the rules for links last changed: links that were posted before and allowed then stay visible. */
  linksSince: field(6, u64),
  /** The community's own short links, former ones included, since a short link doesn't tell to which community it leads. */
  shortLinks: field(7, list(text)),
})
type Filters = Value<typeof Filters>
export const filters = kind(39, 'community', Filters)

/** Until somebody changes the settings, managers are asked whether it is a raid when more people than this join at once. */
const usualAlertJoins = 20
const noProtection: ProtectionView = { ...emptyOf(Protection), alertJoins: usualAlertJoins }
const noFilters: Filters = emptyOf(Filters)

export const protectionOf = (community: Community) => community.get(protection, '') ?? noProtection
export const filtersOf = (community: Community) => community.get(filters, '') ?? noFilters

/** Minutes that new members wait before they post. */
export const joinWaitOf = ({ joinWait, raid }: ProtectionView) => (raid ? Math.max(joinWait, 10) : joinWait)

/** In raid mode, members who joined within the last day can write once a minute in each channel. */
export const raidPauseSeconds = (community: Community, userId: string, now: number) => {
  const { joinedAt = 0 } = community.get(member, userId) ?? {}
  return protectionOf(community).raid && now - joinedAt < dayMs ? 60 : 0
}

/** Whether a text mentions more people than the community allows: then none of them is notified. */
export const mentionsTooMany = (community: Community, { isFree }: Author, written: string) => {
  const { mentionsPerMessage: most } = protectionOf(community)
  return most > 0 && !isFree && countMentions(written) > most
}

const folded = (written: string) => withoutPiledAccents(written).normalize('NFKC').toLowerCase().replace(/\s+/g, ' ')

/** Marks where words begin and end. What is found with such marks at both ends is a whole word, or several. */
const withEdges = (written: string) => written.replace(wordEdge, '\0')

/** The filters' words by row, each also with its edges: cached because thousands of messages are checked. */
const plainWords = new WeakMap<Filters, readonly { readonly word: string; readonly marked: string }[]>()
const plainWordsOf = (row: Filters) => {
  const words = plainWords.get(row) ?? row.words.map(folded).map((word) => ({ word, marked: withEdges(word) }))
  plainWords.set(row, words)
  return words
}

const anyLink = /\bhttps?:\/\/\S/i

/** The web addresses in a text, parsed, so that different spellings of an address are alike. */
const addressesIn = (written: string) =>
  written
    .split(/\s+|(?=\bhttps?:)/i)
    .flatMap((part) => (/^https?:/i.test(part) && URL.canParse(part) ? new URL(part) : []))

/** The code of an invite link ends with the start of its community's id, so that every page sees whether it leads elsewhere. */
const markOf = (communityId: string) => communityId.slice(0, 8)
export const newLinkCode = (communityId: string) => {
  const mark = markOf(communityId)
  return randomId().slice(mark.length) + mark
}
export const isCodeOf = (communityId: string, code: string) => code.endsWith(markOf(communityId))

const leadsElsewhere = (community: Community, written: string) => {
  const { shortLinks } = filtersOf(community)
  return addressesIn(written).some(({ origin, pathname, hash }) => {
    const [, code] = (pathname.endsWith('/join') && /^#([a-z2-7]{26})/.exec(hash)) || []
    const [short] = /^\/join\/[\w-]+/.exec(pathname) ?? []
    return code ? !isCodeOf(community.id, code) : short && !shortLinks.includes(`${origin}${short}`.toLowerCase())
  })
}

/** All texts that readers see in a message, those of its link preview and buttons included. */
const textsOf = (content: Readable) => {
  const { link, buttons = [] } = content
  return [
    searchedText(content),
    ...(link ? [link.address, link.title, link.description, link.siteName] : []),
    ...buttons,
  ].join('\n')
}

export interface Written {
  readonly author: Author
  readonly content: Readable
  /** When it was written or last changed. */
  readonly at: number
}

const linkRefusal = (community: Community, { author, at }: Written, written: string): Refusal | undefined => {
  const { links, linkDays, blockInvites, linksSince } = filtersOf(community)
  if (at < linksSince) return undefined
  if (links === 'none' && anyLink.test(written)) return "This community doesn't allow links."
  if (links === 'members' && at - author.joinedAt < linkDays * dayMs && anyLink.test(written)) {
    return `In this community you can post links after ${linkDays} days.`
  }
  return blockInvites && leadsElsewhere(community, written)
    ? "This community doesn't allow invite links to other communities."
    : undefined
}

/** Why the community's filters don't allow a message; undefined if they do. */
export const filterRefusal = (community: Community, written: Written) => {
  const { author, content } = written
  if (!community.get(filters, '') || author.isFree) return undefined
  const all = textsOf(content)
  const refusal = linkRefusal(community, written, all)
  if (refusal) return { refusal, isWord: false }
  const plain = withEdges(folded(all))
  const found = plainWordsOf(filtersOf(community)).find(({ marked }) => plain.includes(marked))
  return found && { refusal: `This community's filter doesn't allow "${found.word}".` as const, isWord: true }
}
