/**
 * The directory in which communities of a node can be found, and the names of their short links. Every account that is
 * connected to the node can read it.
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
  /** Empty for any language. */
  language: field(4, text),
  /** The code of the public invite link that the node has made. */
  code: field(5, text),
}

const Listing = growing({
  ...shown,
  /** The name of the short link; empty if there is none. */
  linkName: field(6, text),
})
export type Listing = Value<typeof Listing>

/** Stored beside the invite links, under the community's id, while the community is listed. */
export const listing = kind(140, 'node', Listing)

/**
 * Reserves the name of a short link for its community, even if that no longer uses it. Otherwise another community could take
 * over a link that people have shared.
 */
export const linkName = kind(141, 'node', growing({ communityId: field(1, text), code: field(2, text) }))

/** A community that the node's operators have removed from the directory for good. */
export const barred = kind(142, 'node', growing({}))

const FoundListing = growing({ ...shown, communityId: field(6, text), members: field(7, u32) })
export type FoundListing = Value<typeof FoundListing>

export const searchListings = nodeOperation(
  1701,
  'searchListings',
  { query: field(1, text), tag: field(2, text), language: field(3, text) },
  list(FoundListing),
)

/** Returns the code of the invite link behind a short link. */
export const openShortLink = nodeOperation(1702, 'openShortLink', { name: field(1, text) }, text)

export const mostFound = 100

const longestName = 60
const longestDescription = 300
const mostTags = 5

const isTag = (tag: string) => /^[\p{L}\p{N}][\p{L}\p{M}\p{N} ._+-]{0,29}$/u.test(tag)
const isLanguage = (code: string) => /^([a-z]{2,3}(_[A-Z0-9]{2,4})?)?$/.test(code)

/** The form in which tags are stored and compared. */
export const plainTag = (tag: string) => tag.trim().replace(/^#/, '').toLowerCase()

/** Nodes refuse invalid listings, and pages don't show those that an altered node sends. */
export const isValidListing = ({ name, description, tags, language, code }: Omit<Listing, 'linkName'>) =>
  name.trim() !== '' &&
  name.length <= longestName &&
  description.length <= longestDescription &&
  tags.length <= mostTags &&
  tags.every(isTag) &&
  isLanguage(language) &&
  isId(code)
