/** The cameras and screens in all calls, as the nodes list them. */
import { part } from '../../../src/platform/part'
import { parseScope } from '../../model/kind'
import type { Session } from '../../page/session'
import { type SharedStream, sharedStreams } from './model'

type Follower = (scope: string, before: readonly SharedStream[]) => void

class StreamList {
  readonly #streams = new Map<string, readonly SharedStream[]>()
  readonly #followers = new Set<Follower>()

  constructor(session: Session) {
    session.signals.on(sharedStreams, ({ node, scope, value: { streams } }) => {
      const { communityId, channelId } = parseScope(scope)
      if (channelId === undefined || session.nodeOf(communityId) !== node) return
      const before = this.in(scope)
      if (before.length + streams.length === 0) return
      if (streams.length > 0) this.#streams.set(scope, streams)
      else this.#streams.delete(scope)
      for (const follow of this.#followers) follow(scope, before)
      session.events.emit(`voice:${communityId}`)
    })
  }

  in(scope: string) {
    return this.#streams.get(scope) ?? []
  }

  /** Calls `act` when a channel's streams or their numbers of viewers change. Returns a function that ends this. */
  follow(act: Follower) {
    this.#followers.add(act)
    return () => {
      this.#followers.delete(act)
    }
  }

  /** Which marks a person has beside their name: for a shared screen, and for a camera. */
  marksOf(scope: string, device: string) {
    const streams = this.in(scope).filter((stream) => stream.device === device)
    return { live: streams.some(({ isCamera }) => !isCamera), camera: streams.some(({ isCamera }) => isCamera) }
  }
}

export const streamListOf = part((session: Session) => new StreamList(session))
