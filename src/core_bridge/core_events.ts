/**
 * Events that the core sends to the application, as short texts. A community's id alone means that something in it has changed,
 * an empty text that anything may have changed. All others begin with their kind, such as "voice:" before a community's id.
 */
import { eventStream } from './api/feeds'

/** "words": an action waits for the user's recovery words. */
const kinds = ['bots', 'call', 'events', 'profile', 'status', 'studio', 'typing', 'voice', 'words'] as const
export type EventKind = (typeof kinds)[number]

const isOfKind = (event: string, kind: EventKind) => event === kind || event.startsWith(`${kind}:`)

/** Whether an event has a kind. Otherwise it is the id of a community, or empty. */
export const hasKind = (event: string) => kinds.some((kind) => isOfKind(event, kind))

/** Calls `act` for each event of one kind, with the text behind the kind. Returns a function that ends this. */
export const onCoreEvent = (kind: EventKind, act: (subject: string) => void) =>
  eventStream({
    onEvent: (event) => {
      if (isOfKind(event, kind)) act(event.slice(kind.length + 1))
    },
  })
