/**
 * Brings people's newest profiles to the nodes. A profile lists a person's devices: at a node with an older one, somebody with
 * a stolen device could go on as its owner after it was removed. Pages therefore pass on newer profiles that they know, and ask
 * the home nodes of people in conversations once a day.
 */
import { part } from '../../../src/platform/part'
import { type KnownProfile, newerOf } from '../../model/profile'
import { invited, member, profile } from '../../model/rows'
import { dayMs, minuteMs } from '../../model/times'
import type { CommunityPlace, Session } from '../../page/session'
import { bringProfile } from '../../protocol/node_operations'
import { queuedInvitations } from '../invitations/telling'
import { findAcquaintance, lookUp } from './finding'

/** How long the answer of a home node is used again. */
const reusedForMs = 5 * minuteMs
const repeatMs = dayMs
/** If more profiles than this come at once, the account has just joined the community, and its node is believed. */
const mostAtOnce = 50

const isConversation = ({ community }: CommunityPlace) => community.about?.kind !== 'community'

/** Profiles stay in a group when people leave. Thousands may have passed through it, whose home nodes needn't be asked. */
const isInConversation = ({ community }: CommunityPlace, id: string) =>
  community.about?.kind === 'direct' || (community.get(member, id) ?? community.get(invited, id)) !== undefined

class Newest {
  /** Recent answers of home nodes, by person. */
  readonly #atHome = new Map<string, Promise<KnownProfile | undefined>>()
  /** People whose profiles have just arrived. */
  #changed = new Set<string>()

  constructor(private readonly session: Session) {
    session.onChanged(profile, ({ id }) => {
      // thousands may come at once: compare them together
      if (this.#changed.size === 0) queueMicrotask(() => this.#bringChanged())
      this.#changed.add(id)
    })
    // a stolen device may be removed long after the thief has begun a conversation
    session.after(minuteMs, () => this.#bringAll())
    session.every(repeatMs, () => this.#bringAll())
  }

  /** Resolves when the node of a conversation has the newest profiles of its people, or of those that `isChosen` selects. */
  async bringNewest(place: CommunityPlace, isChosen = (_id: string) => true, mayAskHomes = true) {
    if (!isConversation(place)) return
    const { me } = this.session
    const people = [...place.community.all(profile).keys()].filter(
      (id) => id !== me && isChosen(id) && isInConversation(place, id),
    )
    await Promise.all(people.map((id) => this.#bring(place, id, mayAskHomes)))
  }

  /** Anybody can name a home node of their own, and would see there that an invisible person's page asks it. */
  get #mayAskHomes() {
    return !this.session.isInvisible
  }

  async #bringAll() {
    for (const place of this.session.communities)
      await this.bringNewest(place, undefined, this.#mayAskHomes).catch(() => {})
  }

  #bringChanged() {
    const changed = this.#changed
    this.#changed = new Set()
    // the new home node of a person who has moved may be online
    queuedInvitations(this.session).tryAgain(({ accountId }) => changed.has(accountId))
    for (const place of this.session.communities) {
      if (isConversation(place)) this.bringNewest(place, (id) => changed.has(id), this.#mayAskHomes).catch(() => {})
      else if (changed.size <= mostAtOnce) {
        // not urgent: the person's own page does the same, and of all members one is enough, so each waits for a random time
        for (const id of changed)
          this.session.after(Math.random() * minuteMs, () => this.#bring(place, id).catch(() => {}))
      }
    }
  }

  async #bring(place: CommunityPlace, id: string, mayAskHomes = false) {
    const { node, community } = place
    const here = community.get(profile, id)
    if (!here) return
    const { homeServer } = here.profile
    const isAsked = mayAskHomes && homeServer !== node.copy.address
    const atHome = isAsked ? await this.#askHome(id, homeServer) : undefined
    const newest = newerOf(newerOf(here, findAcquaintance(this.session, id)?.known), atHome)
    if (newest === here) return
    await node.change(bringProfile, { person: newest })
    // The node may keep the old profile. Use the newer one here all the same, or this page would write to a removed device and
    // trust what it sends.
    if (newerOf(community.get(profile, id) ?? here, newest) !== newest) return
    community.put(profile, id, newest)
    community.noteRemovedDevices(node.copy.latest)
  }

  #askHome(id: string, homeServer: string) {
    const recent = this.#atHome.get(id)
    if (recent) return recent
    // a node that is offline is asked another time
    const answer = lookUp(id, homeServer).then(
      (found) => found.known,
      () => undefined,
    )
    this.session.after(reusedForMs, () => this.#atHome.delete(id))
    this.#atHome.set(id, answer)
    return answer
  }
}

export const newestOf = part((session: Session) => new Newest(session))
