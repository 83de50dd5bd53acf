/** Who is in which voice channel, as the nodes list them. */
import type { VoicePersonView, VoiceRoomView } from '../../../src/core_bridge/core'
import { part } from '../../../src/platform/part'
import { type Community, mayActOn } from '../../model/community'
import { channelScope, parseScope } from '../../model/kind'
import { nameIn } from '../../model/names'
import { channel } from '../../model/rows'
import type { Session } from '../../page/session'
import { type Participant, silenced, voiceRoom } from './model'

/** What this page knows of a person in a voice channel, beside what the node lists. */
interface LocalState {
  readonly volume: number
  readonly speaking: boolean
  readonly live: boolean
  readonly camera: boolean
  /** At how many game tables the person is. */
  readonly games: number
}

/**
 * Joins three sources: what the person chose (`muted`, `deafened`), what moderators imposed (the
 * `silenced` row), and what this page knows itself.
 */
export const personView = (
  { me }: Session,
  community: Community,
  participant: Participant,
  localState: LocalState,
): VoicePersonView => {
  const { userId, muted, deafened } = participant
  // No row means neither: the node removes the row once both flags are off.
  const { muted: serverMuted = false, deafened: serverDeafened = false } = community.get(silenced, userId) ?? {}
  return {
    userId,
    name: nameIn(community, userId),
    muted,
    deafened,
    isSelf: userId === me,
    ...localState,
    serverMuted,
    serverDeafened,
    canMove: mayActOn(community, me, userId, 'moveMembers'),
    canMute: mayActOn(community, me, userId, 'muteMembers'),
    canDeafen: mayActOn(community, me, userId, 'deafenMembers'),
  }
}

class Rooms {
  /**
   * By channel scope. Empty channels have no entry, so a missing one reads as an empty list.
   */
  readonly #participants = new Map<string, readonly Participant[]>()
  /** Called with the scope of a channel and who was there before. */
  onChange: (scope: string, before: readonly Participant[]) => void = () => {}

  constructor(private readonly session: Session) {
    session.signals.on(voiceRoom, ({ node, scope, value }) => {
      const { communityId, channelId } = parseScope(scope)
      // After a community has moved, its old node may still send lists; those must not replace the
      // ones of the new node.
      if (channelId === undefined || session.nodeOf(communityId) !== node) return
      // Read before the map changes, since `onChange` is told who was there.
      const before = this.participants(scope)
      // A signal holds the whole list and replaces the old one, so a lost or skipped signal does
      // no lasting harm.
      if (value.participants.length > 0) this.#participants.set(scope, value.participants)
      else this.#participants.delete(scope)
      // The node also sends a list when a channel is opened and nobody is in it. Then 0 + 0 people
      // means no news, while 1 + 0 means the last one left and is passed on.
      if (before.length + value.participants.length === 0) return
      // At this point `participants(scope)` gives the new list, so the handler can compare it with
      // `before`.
      this.onChange(scope, before)
      session.events.emit(`voice:${communityId}`)
    })
  }

  participants(scope: string) {
    return this.#participants.get(scope) ?? []
  }

  views(
    communityId: string,
    stateOf: (scope: string, participant: Participant) => LocalState,
  ): readonly VoiceRoomView[] {
    const { community } = this.session.community(communityId)
    return [...community.all(channel).keys()].flatMap((channelId) => {
      const scope = channelScope(communityId, channelId)
      const people = this.participants(scope).map((participant) =>
        personView(this.session, community, participant, stateOf(scope, participant)),
      )
      // `flatMap` drops the empty array, so channels with nobody in them, text channels included,
      // are left out.
      return people.length > 0 ? { channelId, people } : []
    })
  }
}

export const roomsOf = part((session: Session) => new Rooms(session))
