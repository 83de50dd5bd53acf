/**
 * The directory in which communities of a node can be found, and the names of their short links. Anybody who deals with the
 * node may read it.
 */
import { list, text, u32, type Value } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { isId } from '../../model/ids'
import { kind } from '../../model/kind'
import { nodeOperation } from '../../protocol/node_operation'

const shown = {
  name: field(1, text),
  description: field(2, text),
  tags: field(3, list(text)),
  /** Empty where its people speak any. */
  language: field(4, text),
  /** Of the invite link that the node made for everybody. */
  code: field(5, text),
}

const Listing = growing({
  ...shown,
  /** The name of its short link; empty without one. */
  linkName: field(6, text),
})
export type Listing = Value<typeof Listing>

/** Lies among the invite links, under its community's id, as long as the community is listed. */
export const listing = kind(140, 'node', Listing)

/** The name of a short link stays with its community, in use or not: nobody inherits what others have passed on. */
export const linkName = kind(141, 'node', growing({ communityId: field(1, text), code: field(2, text) }))

/** A community that those who run the node have taken out for good. */
export const barred = kind(142, 'node', growing({}))

const FoundListing = growing({ ...shown, communityId: field(6, text), members: field(7, u32) })
export type FoundListing = Value<typeof FoundListing>

export const searchListings = nodeOperation(
  1701,
  'searchListings',
  { query: field(1, text), tag: field(2, text), language: field(3, text) },
  list(FoundListing),
)

/** The code of the invite link behind a short one. */
export const openShortLink = nodeOperation(1702, 'openShortLink', { name: field(1, text) }, text)

export const mostFound = 100

const longestName = 60
const longestDescription = 300
const mostTags = 5

const isTag = (tag: string) => /^[\p{L}\p{N}][\p{L}\p{M}\p{N} ._+-]{0,29}$/u.test(tag)
const isLanguage = (code: string) => /^([a-z]{2,3}(_[A-Z0-9]{2,4})?)?$/.test(code)

/** How tags are written and compared, whoever typed them. */
export const plainTag = (tag: string) => tag.trim().replace(/^#/, '').toLowerCase()

/** What a node takes, and what a page shows of any node. */
export const isSound = ({ name, description, tags, language, code }: Omit<Listing, 'linkName'>) =>
  name.trim() !== '' &&
  name.length <= longestName &&
  description.length <= longestDescription &&
  tags.length <= mostTags &&
  tags.every(isTag) &&
  isLanguage(language) &&
  isId(code)
