/**
 * Events that the core sends to the application, as short texts. A community's id alone means that something in it has changed,
 * an empty text that anything may have changed. All others begin with their kind, such as "voice:" before a community's id.
 */
import { eventStream } from './api/feeds'

export type EventKind =
  'bots' | 'call' | 'events' | 'profile' | 'status' | 'studio' | 'surge' | 'typing' | 'voice' | 'words'

/** Calls `act` for each event of one kind, with the text behind the kind. Returns a function that ends this. */
export const onCoreEvent = (kind: EventKind, act: (subject: string) => void) =>
  eventStream({
    onEvent: (event) => {
      if (event === kind || event.startsWith(`${kind}:`)) act(event.slice(kind.length + 1))
    },
  })
