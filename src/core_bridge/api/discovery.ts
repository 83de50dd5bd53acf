/** The directory in which communities can be found. */
import { asyncOperation } from '../operations'
import { bool, list, nothing, optional, record, text, u32, type Value } from '../wire'

export const ListingView = record('ListingView', {
  node: text, // address of the server that holds the community
  id: text,
  name: text, // the community's name
  description: text, // description; may be empty
  tags: list(text), // tags without "#"
  language: text, // language code; may be empty
  members: u32, // number of members
  joinAddress: text, // address given to the join operation
  shortLink: optional(text), // the community's short join link; absent: none
  vanity: optional(text), // chosen name in the short link; absent: none
  joined: bool, // the user is a member already
})
export type ListingView = Value<typeof ListingView>

export const discover = asyncOperation(
  73,
  { query: text, tag: text, language: text, tags: list(text) },
  list(ListingView),
)
export const discoveryAvailable = asyncOperation(74, { communityId: text }, bool)
export const myListing = asyncOperation(182, { communityId: text }, optional(ListingView))
export const reportListing = asyncOperation(232, { serverAddress: text, listingId: text, reason: text }, nothing)
export const setListing = asyncOperation(
  274,
  { communityId: text, listed: bool, name: text, description: text, tags: list(text), language: text },
  nothing,
)
