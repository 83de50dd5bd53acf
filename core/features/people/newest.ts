/**
 * Of two profiles of somebody the newer one counts, whichever node tells it. A device that was removed would go on as its
 * owner at every node that hasn't heard of that: whoever knows a newer profile brings it there, and whoever talks with
 * somebody asks their home node now and then who they are.
 */
import { part } from '../../../src/platform/part'
import { type KnownProfile, newerOf } from '../../model/profile'
import { profile } from '../../model/rows'
import { dayMs, minuteMs } from '../../model/times'
import type { CommunityPlace, Session } from '../../page/session'
import { bringProfile } from '../../protocol/node_operations'
import { owedInvitations } from '../invitations/telling'
import { findAcquaintance, lookUp } from './finding'

/** What a home node said holds for so long. */
const holdsMs = 5 * minuteMs
const everyMs = dayMs
/** When somebody first sees a community, its node is the one to believe. */
const mostAtOnce = 50

const isConversation = ({ community }: CommunityPlace) => community.about?.kind !== 'community'

class Newest {
  /** What home nodes said a moment ago, by person. */
  readonly #atHome = new Map<string, Promise<KnownProfile | undefined>>()
  /** Whose profiles have just come. */
  #changed = new Set<string>()

  constructor(private readonly session: Session) {
    session.onChanged(profile, ({ id }) => {
      // thousands may come at once
      if (this.#changed.size === 0) queueMicrotask(() => this.#look())
      this.#changed.add(id)
    })
    // a device may be removed long after its thief began to talk
    session.after(minuteMs, () => this.#meetAll())
    session.every(everyMs, () => this.#meetAll())
  }

  /** Ends when the node of a conversation knows its people as their home nodes do. */
  async bringNewest(place: CommunityPlace, isMet = (_id: string) => true) {
    if (!isConversation(place)) return
    const people = [...place.community.all(profile).keys()].filter((id) => id !== this.session.me && isMet(id))
    await Promise.all(people.map((id) => this.#bring(place, id)))
  }

  async #meetAll() {
    for (const place of this.session.communities) await this.bringNewest(place).catch(() => {})
  }

  #look() {
    const changed = this.#changed
    this.#changed = new Set()
    // whoever has moved may be reached now
    owedInvitations(this.session).tryAgain(({ accountId }) => changed.has(accountId))
    for (const place of this.session.communities) {
      if (isConversation(place)) this.bringNewest(place, (id) => changed.has(id)).catch(() => {})
      else if (changed.size <= mostAtOnce) {
        // the person's own page does it at once where they are known, and one of all members is enough
        for (const id of changed)
          this.session.after(Math.random() * minuteMs, () => this.#bring(place, id).catch(() => {}))
      }
    }
  }

  async #bring(place: CommunityPlace, id: string) {
    const { node, community } = place
    const here = community.get(profile, id)
    if (!here) return
    const { homeServer } = here.profile
    const isAsked = isConversation(place) && homeServer !== node.copy.address
    const atHome = isAsked ? await this.#askHome(id, homeServer) : undefined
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
    // one that is away is asked another time
    const asked = lookUp(id, homeServer).then(
      (found) => found.known,
      () => undefined,
    )
    this.session.after(holdsMs, () => this.#atHome.delete(id))
    this.#atHome.set(id, asked)
    return asked
  }
}

export const newestOf = part((session: Session) => new Newest(session))
