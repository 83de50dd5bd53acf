/** Tells the games' screens which room or table to reload, and which notices to show. */
import { part } from '../../../src/platform/part'
import { parseScope } from '../../model/kind'
import { Events } from '../../page/events'
import type { Session } from '../../page/session'

/** The stream of hints beside the stream of all other events. */
export const hintsOf = part((_events: Events) => new Events())

export const hintScreens = (
  { events }: Session,
  what: 'room' | 'table' | 'notice',
  scope: string,
  id = 0,
  text = '',
) => {
  const { communityId, channelId } = parseScope(scope)
  // the people in a voice channel are shown with their tables
  if (what === 'room') events.emit(`voice:${communityId}`)
  hintsOf(events).emit([what, communityId, channelId, id, text].join(':'))
}
