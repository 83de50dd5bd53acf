/**
 * What the core tells by itself, as short texts. A bare id means that something in that community has changed, an empty text
 * that anything may have; the others begin with their kind: "voice:" before a community's id.
 */
import { eventStream } from './api/feeds'

export type EventKind =
  'bots' | 'call' | 'events' | 'profile' | 'status' | 'studio' | 'surge' | 'typing' | 'voice' | 'words'

/** Hears of one kind of event, by what stands behind the kind. The answer ends it. */
export const onCoreEvent = (kind: EventKind, act: (subject: string) => void) =>
  eventStream({
    onEvent: (event) => {
      if (event === kind || event.startsWith(`${kind}:`)) act(event.slice(kind.length + 1))
    },
  })
