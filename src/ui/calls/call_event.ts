/** The core's events about calls. */

export interface CallEvent {
  /** "ring", "cancel", "accept", "decline" or "busy". */
  readonly kind: string
  // ids of the conversation, its voice channel, the call, and the person who calls or answers
  readonly conversation: string
  readonly channel: string
  readonly call: string
  readonly from: string
  /** `from` is the user, on this or another of their devices. */
  readonly fromSelf: boolean
}

/** Reads "ring:conversation:channel:call:person:0". */
export const parseCallEvent = (text: string): CallEvent | undefined => {
  const [kind, conversation, channel, call, from, self, ...more] = text.split(':')
  if (kind === undefined || conversation === undefined || channel === undefined || call === undefined) return undefined
  if (from === undefined || self === undefined || more.length > 0) return undefined
  return { kind, conversation, channel, call, from, fromSelf: self === '1' }
}
