/**
 * Tells a new device by name which communities it can't show yet, because their nodes can't be reached. For this the account's
 * other devices have stored the names at the home node, sealed.
 */
import { seal, unseal } from '../../model/keys'
import { about, communityKeeper } from '../../model/rows'
import type { Session } from '../../page/session'
import { communityName } from '../feeds/communities'
import { nodesTimed } from './known_nodes'
import { longestSealedName, sealedName } from './model'

const secretOf = ({ account }: Session) => account.sharedSecret('velwyn community names')

/** Stores each name once: an old name still tells which community it is. */
const storeNames = async (session: Session) => {
  const secret = await secretOf(session)
  if (!secret) return
  for (const { community } of session.communities) {
    const name = communityName(session, community)
    if (name === '' || session.home.copy.accountRows.get(sealedName, community.id)) continue
    const box = await seal(secret, new TextEncoder().encode(name), community.id)
    if (box.length <= longestSealedName) await session.decide(sealedName, community.id, { box })
  }
}

/** Stores the names while their nodes can be reached, and deletes those of communities that the account has left. */
export const listenForNames = (session: Session) => {
  const store = () => storeNames(session).catch(() => {})
  session.onReturned(store)
  session.onChanged(about, store)
  session.onChanged(communityKeeper, ({ id, value }) => {
    if (value) store()
    else if (session.home.copy.accountRows.get(sealedName, id)) session.decide(sealedName, id, undefined)
  })
}

/** The names of communities whose nodes don't answer now. If a name isn't known, that of the node stands for it. */
export const awayCommunities = async (session: Session) => {
  const { home } = session
  await home.sync.caughtUp().catch(() => {})
  const entered = [...home.copy.accountRows.all(communityKeeper)].filter(([, { node }]) => node !== '')
  const nodes = await nodesTimed(entered.map(([, { node }]) => node))
  const away = new Set(nodes.flatMap(({ address, latencyMs }) => (latencyMs === undefined ? address : [])))
  const secret = await secretOf(session)
  const names = entered.map(async ([id, { node }]) => {
    if (!away.has(node)) return []
    const { box } = home.copy.accountRows.get(sealedName, id) ?? {}
    const name = secret && box && (await unseal(secret, box, id).catch(() => undefined))
    return name ? new TextDecoder().decode(name) : new URL(node).host
  })
  return [...new Set((await Promise.all(names)).flat())]
}
