/** Finds the communities that short links lead to. */
import { part } from '../../../src/platform/part'
import { linksScope } from '../../model/kind'
import { inviteLink } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { linkName, listing } from './model'

export const shortLink = ({ address }: HomeNode, name: string) => `${address}/join/${name}`

const linkNames = part(({ rows }: HomeNode) => rows.index(linksScope, linkName, ({ communityId }) => [communityId]))

/** All short links of a community, former ones too. */
export const shortLinksOf = (node: HomeNode, communityId: string) =>
  linkNames(node)
    .idsOf(communityId)
    .map((name) => shortLink(node, name))

/** A community with its listing; undefined if it isn't listed, was deleted, or has moved away. */
export const listedHere = ({ rows, communities }: HomeNode, communityId: string) => {
  const community = communities.find(communityId)
  const row = rows.read(linksScope, listing, communityId)
  // `keptBy` names another node if the community has moved there
  return row && community?.about?.keptBy === '' ? { community, listing: row } : undefined
}

/** The code of the invite link behind a name, and the community's listing, unless the community has moved. */
export const behindShortLink = (node: HomeNode, typed: string) => {
  const name = typed.replace(/\/$/, '').toLowerCase()
  const named = node.rows.read(linksScope, linkName, name)
  if (!named) return undefined
  const { communityId, code } = named
  if (node.rows.read(linksScope, inviteLink, code)?.movedTo) return { code, listing: undefined }
  const listing = listedHere(node, communityId)?.listing
  return listing?.linkName === name ? { code, listing } : undefined
}
