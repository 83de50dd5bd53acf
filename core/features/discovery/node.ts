/** Keeps the directory of the node's communities and the names of their short links. */
import { setImmediate as letOthersRun } from 'node:timers/promises'
import * as core from '../../../src/core_bridge/core'
import { type Community, peopleIn } from '../../model/community'
import { linksScope } from '../../model/kind'
import { filters, newLinkCode } from '../../model/protection'
import { about, inviteLink, member } from '../../model/rows'
import { dayMs, minuteMs } from '../../model/times'
import { anybody, members, whoOwns } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand, refuse } from '../../node/rules'
import { keepReport } from '../people/reports'
import {
  barred,
  type FoundListing,
  isValidListing,
  type Listing,
  linkName,
  listing,
  mostFound,
  openShortLink,
  plainTag,
  searchListings,
} from './model'
import { behindShortLink, listedHere, shortLink } from './short_links'

const longestSearch = 200
const searchesAMinute = 60
/** How long a count in `neverSignedIn` holds. Counting takes time for each member. */
const countedForMs = 10 * minuteMs
/** How many members are counted before other requests have their turn. */
const countedAtOnce = 1000
const changesADay = 100
/** Names stay reserved, so nobody may take many. */
const newNamesADay = 10
const noEnd = Number.MAX_SAFE_INTEGER

/** Ignores the region: a search for English also finds British English. */
const withoutRegion = (language: string) => language.split('_')[0]

interface Search {
  readonly words: readonly string[]
  readonly tag: string
  readonly language: string
}

const fits = ({ name, description, tags, language }: Listing, wanted: Search) => {
  const said = [name, description, ...tags].join('\n').toLowerCase()
  return (
    wanted.words.every((word) => said.includes(word)) &&
    (wanted.tag === '' || tags.includes(wanted.tag)) &&
    (wanted.language === '' || withoutRegion(language) === withoutRegion(wanted.language))
  )
}

export const serveDiscovery = (node: HomeNode) => {
  const { rows, communities, people, rates, changes } = node

  const countNeverSignedIn = async (community: Community) => {
    let count = 0
    for (const [i, [id, { botKind }]] of [...community.all(member)].entries()) {
      if (i % countedAtOnce === 0) await letOthersRun()
      if (!botKind && !people.isActiveIn(community, id)) count++
    }
    return count
  }

  /**
   * How many members have never signed in here since their community was moved to this node. They don't count for its size:
   * whoever moves a community brings the list of members, and could stand above all others with thousands of invented ones.
   * Whoever asks while they are being counted waits for the same count.
   */
  const neverSignedIn = new Map<string, { readonly count: Promise<number>; until: number }>()
  const membersOf = async (community: Community) => {
    const all = peopleIn(community)
    const now = Date.now()
    let counted = neverSignedIn.get(community.id)
    if (!counted || counted.until < now) {
      counted = { count: countNeverSignedIn(community), until: now + countedForMs }
      neverSignedIn.set(community.id, counted)
    }
    const count = await counted.count
    // 0 stays 0, since new members join at this node
    if (count === 0) counted.until = now + dayMs
    return Math.max(all - count, 0)
  }

  /** The community's public invite link. It is always the same one, so that it still works when the community has moved. */
  const publicLink = (communityId: string) => {
    const existing = people.links.of(communityId).find(([, link]) => link.isPublic)
    if (existing) return existing[0]
    const code = newLinkCode(communityId)
    rows.put(linksScope, inviteLink, code, { communityId, by: '', until: noEnd, movedTo: '', isPublic: true })
    return code
  }

  node.answer(core.discoveryAvailable, members, (_args, { community }) => community.about?.kind === 'community')

  // the screens call the name of a short link `vanity`
  node.answer(core.myListing, members, async (_args, { community }) => {
    const communityId = community.id
    const listed = rows.read(linksScope, listing, communityId)
    if (!listed) return undefined
    const { code, linkName: vanity, ...shown } = listed
    return {
      ...shown,
      id: communityId,
      node: node.address,
      members: await membersOf(community),
      joinAddress: `${node.address}/join#${code}`,
      shortLink: vanity === '' ? undefined : shortLink(node, vanity),
      vanity: vanity === '' ? undefined : vanity,
      joined: true,
    }
  })

  const whoLists = whoOwns('only the owner can list the community')
  node.change(core.setListing, whoLists, ({ listed: isListed, ...given }, { community }, who) => {
    const communityId = community.id
    if (!isListed) return rows.remove(linksScope, listing, communityId)
    demand(
      !rows.read(linksScope, barred, communityId),
      "The server's operators have taken this community out of discovery.",
    )
    const tooOften = 'you changed the listing too often; try again later'
    // every search reads all listings. Accounts are free, so the limit holds for the address too.
    for (const limited of [who.accountId, who.from]) rates.demand(`${limited} lists`, changesADay, dayMs, tooOften)
    const shown = {
      name: given.name.trim(),
      description: given.description.trim(),
      tags: [...new Set(given.tags.map(plainTag))],
      language: given.language,
      code: publicLink(communityId),
    }
    demand(isValidListing(shown), 'the listing needs a name, short texts, simple tags and an invite link')
    const former = rows.read(linksScope, listing, communityId)
    rows.put(linksScope, listing, communityId, { ...shown, linkName: former?.linkName ?? '' })
  })

  /**
   * Whether another community has this name. It is free again when that community was deleted, but not when it has moved: the
   * link still leads there.
   */
  const isTaken = (name: string, communityId: string) => {
    const reserved = rows.read(linksScope, linkName, name)
    if (!reserved || reserved.communityId === communityId) return false
    return !!communities.find(reserved.communityId) || !!rows.read(linksScope, inviteLink, reserved.code)?.movedTo
  }

  const whoNames = whoOwns('only the owner can set the link name')
  node.change(core.setShortLink, whoNames, ({ vanity = '' }, { community }, who) => {
    const communityId = community.id
    const listed = rows.read(linksScope, listing, communityId) ?? refuse('show the community in discovery first')
    const name = vanity.trim().toLowerCase()
    if (name !== '') {
      demand(/^[a-z0-9-]{3,32}$/.test(name), 'A link name has 3 to 32 lowercase letters, digits and dashes.')
      demand(!isTaken(name, communityId), 'another community on this node has that name')
      if (rows.read(linksScope, linkName, name)?.communityId !== communityId) {
        const tooOften = 'you changed the listing too often; try again later'
        rates.demand(`${who.accountId} names links`, newNamesADay, dayMs, tooOften)
      }
      rows.put(linksScope, linkName, name, { communityId, code: listed.code })
      // the filter for invite links needs to know the community's own
      const filtered = rows.read(communityId, filters, '')
      const shortLinks = [...new Set([...(filtered?.shortLinks ?? []), shortLink(node, name)])]
      if (filtered) rows.put(communityId, filters, '', { ...filtered, shortLinks })
    }
    rows.put(linksScope, listing, communityId, { ...listed, linkName: name })
    return name === '' ? undefined : shortLink(node, name)
  })

  node.answer(
    openShortLink,
    anybody,
    ({ name }) => behindShortLink(node, name)?.code ?? refuse('no community has this link'),
  )

  node.answer(searchListings, anybody, async ({ query, tag, language }, { accountId }) => {
    demand(query.length + tag.length <= longestSearch, 'search too long')
    rates.demand(`${accountId} discovers`, searchesAMinute, minuteMs, 'too many searches; wait a moment')
    const words = query.toLowerCase().split(/\s+/).filter(Boolean)
    const wanted = { words, tag: plainTag(tag), language }
    const found: FoundListing[] = []
    for (const [communityId, one] of rows.list(linksScope, listing)) {
      const community = fits(one, wanted) && listedHere(node, communityId)?.community
      if (community) found.push({ ...one, communityId, members: await membersOf(community) })
    }
    return found.sort((one, other) => other.members - one.members).slice(0, mostFound)
  })

  node.change(core.reportListing, anybody, ({ listingId, reason }, who) => {
    const reported = listedHere(node, listingId)?.listing ?? refuse(`no listing ${listingId}`)
    keepReport(node, who, { listing: { id: listingId, name: reported.name }, reason })
  })

  // removes a listing when its community was deleted or has moved away
  node.onCommitted(about, ({ id, value }) => {
    const isKeptHere = value?.keptBy === ''
    neverSignedIn.delete(id)
    if (isKeptHere || !rows.read(linksScope, listing, id)) return
    changes.make(() => rows.remove(linksScope, listing, id)).catch(console.error)
  })
}
