/** Decides who receives which streams in a voice channel. The relay passes on what is listed here, and nothing else. */
import type { Community } from '../../model/community'
import { Stream } from '../../protocol/media'
import type { Flow } from '../../relay/messages'
import { mayShareIn } from '../streams/model'
import { mayBeHeardIn, silenced } from './model'

/** A person in a voice channel, with all that the decision depends on. */
export interface SeatedPerson {
  readonly userId: string
  readonly seat: number
  readonly muted: boolean
  readonly deafened: boolean
  /** Who watches the person's camera and screen, by stream. */
  readonly watchers: ReadonlyMap<Stream, ReadonlySet<SeatedPerson>>
}

/** The streams that each person sends, with the seats of those who receive them. */
export const flowsAmong = (
  community: Community,
  channelId: string,
  people: readonly SeatedPerson[],
  now: number,
): readonly Flow[] => {
  const hears = ({ userId, deafened }: SeatedPerson) => !deafened && community.get(silenced, userId)?.deafened !== true
  const hearers = people.filter(hears)
  return people.flatMap((sender) => {
    const isHeard = mayBeHeardIn(community, channelId, sender.userId, now)
    const flow = (stream: Stream, to: readonly SeatedPerson[]) => ({
      from: sender.seat,
      stream,
      to: to.map(({ seat }) => seat),
    })
    const others = hearers.filter((other) => other !== sender)
    const flows = isHeard && !sender.muted ? [flow(Stream.voice, others)] : []
    if (!mayShareIn(community, channelId, sender.userId, now)) return flows
    for (const [stream, watchers] of sender.watchers) {
      flows.push(flow(stream, [...watchers]))
      // a screen's sound may contain the person's voice: it is passed on only if that may be heard
      if (stream === Stream.screen && isHeard) flows.push(flow(Stream.screenSound, [...watchers].filter(hears)))
    }
    return flows
  })
}
