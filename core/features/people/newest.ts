/**
 * Of two profiles of somebody the newer one counts, whichever node tells it. A device that was removed would go on as its
 * owner at every node that hasn't heard of that: whoever meets somebody in a conversation asks their home node who they are
 * now, and brings that along.
 */
import { part } from '../../../src/platform/part'
import { type KnownProfile, newerOf } from '../../model/profile'
import { profile } from '../../model/rows'
import type { CommunityPlace, Session } from '../../page/session'
import { bringProfile } from '../../protocol/node_operations'
import { findAcquaintance, lookUp } from './finding'

const retryMs = 5 * 60_000

class Newest {
  /** What home nodes say: each is asked once for each person. */
  readonly #atHome = new Map<string, Promise<KnownProfile | undefined>>()
  /** Whose profiles have just come. */
  #changed = new Set<string>()

  constructor(private readonly session: Session) {
    session.onChanged(profile, ({ id }) => {
      // thousands may come at once
      if (this.#changed.size === 0) queueMicrotask(() => this.#look())
      this.#changed.add(id)
    })
  }

  /** Ends when the node of a conversation knows its people as their home nodes do. */
  async meet(place: CommunityPlace, isMet = (_id: string) => true) {
    if (place.community.about?.kind === 'community') return
    const people = [...place.community.all(profile).keys()].filter((id) => id !== this.session.me && isMet(id))
    await Promise.all(people.map((id) => this.#bring(place, id)))
  }

  #look() {
    const changed = this.#changed
    this.#changed = new Set()
    for (const place of this.session.communities) this.meet(place, (id) => changed.has(id)).catch(() => {})
  }

  async #bring({ node, community }: CommunityPlace, id: string) {
    const here = community.get(profile, id)
    if (!here) return
    const { homeServer } = here.profile
    const atHome = homeServer === node.copy.address ? undefined : await this.#askHome(id, homeServer)
    const newest = newerOf(newerOf(here, findAcquaintance(this.session, id)?.known), atHome)
    if (newest === here) return
    await node.change(bringProfile, { person: newest })
    // one that keeps the former all the same would have this page write to a removed device, and read what that says
    if (newerOf(community.get(profile, id) ?? here, newest) !== newest) return
    community.put(profile, id, newest)
    community.endRemoved(node.copy.latest)
  }

  #askHome(id: string, homeServer: string) {
    const known = this.#atHome.get(id)
    if (known) return known
    const asked = lookUp(id, homeServer).then(
      (found) => found.known,
      () => {
        this.session.after(retryMs, () => {
          this.#atHome.delete(id)
          this.#changed.add(id)
          this.#look()
        })
        return undefined
      },
    )
    this.#atHome.set(id, asked)
    return asked
  }
}

export const newestOf = part((session: Session) => new Newest(session))
