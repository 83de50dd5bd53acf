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
interface GuestNow {
  readonly volume: number
  readonly speaking: boolean
  readonly live: boolean
  readonly camera: boolean
  /** At how many game tables the person is. */
  readonly games: number
}

export const personView = (
  { me }: Session,
  community: Community,
  guest: Participant,
  heard: GuestNow,
): VoicePersonView => {
  const { userId, muted, deafened } = guest
  const { muted: serverMuted = false, deafened: serverDeafened = false } = community.get(silenced, userId) ?? {}
  return {
    userId,
    name: nameIn(community, userId),
    muted,
    deafened,
    isSelf: userId === me,
    ...heard,
    serverMuted,
    serverDeafened,
    canMove: mayActOn(community, me, userId, 'moveMembers'),
    canMute: mayActOn(community, me, userId, 'muteMembers'),
    canDeafen: mayActOn(community, me, userId, 'deafenMembers'),
  }
}

class Rooms {
  readonly #guests = new Map<string, readonly Participant[]>()
  /** Called with the scope of a channel and who was there before. */
  onChange: (scope: string, before: readonly Participant[]) => void = () => {}

  constructor(private readonly session: Session) {
    session.signals.on(voiceRoom, ({ node, scope, value }) => {
      const { communityId, channelId } = parseScope(scope)
      if (channelId === undefined || session.nodeOf(communityId) !== node) return
      const before = this.guests(scope)
      if (value.guests.length > 0) this.#guests.set(scope, value.guests)
      else this.#guests.delete(scope)
      if (before.length + value.guests.length === 0) return
      this.onChange(scope, before)
      session.events.emit(`voice:${communityId}`)
    })
  }

  guests(scope: string) {
    return this.#guests.get(scope) ?? []
  }

  views(communityId: string, heard: (scope: string, guest: Participant) => GuestNow): readonly VoiceRoomView[] {
    const { community } = this.session.community(communityId)
    return [...community.all(channel).keys()].flatMap((channelId) => {
      const scope = channelScope(communityId, channelId)
      const people = this.guests(scope).map((guest) => personView(this.session, community, guest, heard(scope, guest)))
      return people.length > 0 ? { channelId, people } : []
    })
  }
}

export const roomsOf = part((session: Session) => new Rooms(session))
