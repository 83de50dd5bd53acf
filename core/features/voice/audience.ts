/** Who gets what from whom in a voice channel. Nothing else decides it: the relay passes on what is named here, and only that. */
import type { Community } from '../../model/community'
import { Stream } from '../../protocol/media'
import type { Flow } from '../../relay/told'
import { mayShareIn } from '../streams/model'
import { mayBeHeardIn, silenced } from './model'

/** Somebody in a voice channel, as far as it matters to the others. */
export interface Present {
  readonly userId: string
  readonly seat: number
  readonly muted: boolean
  readonly deafened: boolean
  /** Who watches what they show, by its stream. */
  readonly watchers: ReadonlyMap<Stream, ReadonlySet<Present>>
}

export const flowsAmong = (
  community: Community,
  channelId: string,
  present: readonly Present[],
  now: number,
): readonly Flow[] => {
  const hears = ({ userId, deafened }: Present) => !deafened && community.get(silenced, userId)?.deafened !== true
  const hearers = present.filter(hears)
  return present.flatMap((one) => {
    const isHeard = mayBeHeardIn(community, channelId, one.userId, now)
    const flow = (stream: Stream, to: readonly Present[]) => ({
      from: one.seat,
      stream,
      to: to.map(({ seat }) => seat),
    })
    const others = hearers.filter((other) => other !== one)
    const flows = isHeard && !one.muted ? [flow(Stream.voice, others)] : []
    if (!mayShareIn(community, channelId, one.userId, now)) return flows
    for (const [stream, watchers] of one.watchers) {
      flows.push(flow(stream, [...watchers]))
      // the node can't tell a voice in it from other sound
      if (stream === Stream.screen && isHeard) flows.push(flow(Stream.screenSound, [...watchers].filter(hears)))
    }
    return flows
  })
}
