/**
 * Makes the devices of the people in a conversation ring, and passes on their answers. Whoever accepts joins the conversation's
 * voice channel, where the call takes place.
 */
import { CoreError } from '../../../src/core_bridge/native_core'
import { encode } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { channelsInOrder } from '../../model/community'
import { randomId } from '../../model/ids'
import { channelScope, parseScope } from '../../model/kind'
import { Content, member, message, noContent } from '../../model/rows'
import type { CommunityPlace, Session } from '../../page/session'
import { Throttle } from '../../page/throttle'
import { equipmentOf } from '../voice/equipment'
import { callSignal } from '../voice/model'
import { roomsOf } from '../voice/rooms'

const answers = new Set(['accept', 'decline', 'busy', 'cancel'])
const signals = new Set(['ring', ...answers])
const isDeclining = (what: string) => what === 'decline' || what === 'busy'
/** How long a call rings. */
export const ringMs = 30_000
const repeatRingtoneMs = 3000
/** The least time between two calls of the same caller. Screens answer each call with a signal, and the node limits these. */
const betweenCallsMs = 3000

class Calls {
  /**
   * The latest call from this page, with the people who haven't declined it. It ends when all have. People who look offline
   * count too: they may be invisible, and could still accept.
   */
  #latest: { readonly callId: string; readonly undecided: Set<string> } | undefined
  /** Writes the message that the call was missed. Called if this page is closed while the call rings. */
  #writeMissed: (() => void) | undefined
  #ringing: ReturnType<typeof setInterval> | undefined
  readonly #ringThrottle: Throttle

  constructor(private readonly session: Session) {
    this.#ringThrottle = new Throttle(session, betweenCallsMs)
    if (typeof window !== 'undefined') session.listen(window, 'pagehide', () => this.#writeMissed?.())
    session.signals.on(callSignal, ({ node, scope, from, value: { what, callId } }) => {
      const { communityId, channelId } = parseScope(scope)
      if (channelId === undefined || session.nodeOf(communityId) !== node) return
      // only conversations have calls: nobody may ring at a whole community
      if (node.copy.communities.get(communityId)?.about?.kind === 'community') return
      // colons separate the parts of the event below
      if (!signals.has(what) || callId.includes(':') || session.isBlocked(from)) return
      if (what === 'accept') this.#endRinging(callId)
      // in a group one refusal doesn't end the call: others may still answer
      if (isDeclining(what) && from !== session.me && !this.#isRefusedByAll(callId, from)) return
      const isOwn = from === session.me ? 1 : 0
      const emit = () => session.events.emit(['call', what, communityId, channelId, callId, from, isOwn].join(':'))
      if (what === 'ring') return this.#ringThrottle.run(from, emit)
      // if the call's ring still waits in the throttle, this replaces it
      if (what === 'cancel') this.#ringThrottle.run(from, () => {})
      emit()
    })
  }

  /** Whether there is anybody to call. People who haven't accepted the conversation yet or have left it don't count. */
  readiness(conversationId: string) {
    return this.#others(this.session.community(conversationId)).length === 0 ? 'alone' : 'ready'
  }

  async start(conversationId: string, channelId: string) {
    const others = this.#others(this.session.community(conversationId))
    const callId = randomId()
    this.#writeMissed = undefined
    this.#latest = { callId, undecided: new Set(others) }
    // the call rings even if this fails
    await this.#prepareMissed(conversationId, channelId, callId).catch(() => {})
    await this.#send(conversationId, channelId, 'ring', callId)
    return callId
  }

  /** Seals the message about a missed call before anybody hears it ring: a page that is being closed has no time for that. */
  async #prepareMissed(conversationId: string, voiceId: string, callId: string) {
    const { node, community } = this.session.community(conversationId)
    const [channelId] = channelsInOrder(community).find(([, { isVoice }]) => !isVoice) ?? []
    if (channelId === undefined) return
    const content = encode(Content, { ...noContent, missedCall: true })
    const send = await node.prepare({ community, channelId, belongsTo: '', kind: message.number }, content)
    const scope = channelScope(conversationId, voiceId)
    const isAlone = () =>
      roomsOf(this.session)
        .participants(scope)
        .every(({ userId }) => userId === this.session.me)
    this.#writeMissed = () => isAlone() && send()
    this.session.after(ringMs, () => this.#endRinging(callId))
  }

  async answer(conversationId: string, channelId: string, callId: string, answer: string) {
    if (!answers.has(answer)) throw new CoreError('unknown call answer')
    this.#endRinging(callId)
    // screens say "busy" by themselves, which would show that an invisible person is there
    if (answer === 'busy' && this.session.isInvisible) return
    await this.#send(conversationId, channelId, answer, callId)
  }

  /** The call was answered, or the caller hung up. From then on the caller's screen writes the message if it was missed. */
  #endRinging(callId: string) {
    if (callId === this.#latest?.callId) this.#writeMissed = undefined
  }

  /** Plays the ringtone until `stopRinging`. */
  ring() {
    this.stopRinging()
    const { cues } = equipmentOf(this.session)
    cues.ring()
    this.#ringing = setInterval(() => cues.ring(), repeatRingtoneMs)
  }

  stopRinging() {
    clearInterval(this.#ringing)
  }

  /** The people who can be called: everybody else in the conversation, without bots. */
  #others({ community }: CommunityPlace) {
    return [...community.all(member)].flatMap(([userId, { botKind }]) =>
      userId === this.session.me || botKind !== '' ? [] : userId,
    )
  }

  async #send(conversationId: string, channelId: string, what: string, callId: string) {
    const { node } = this.session.community(conversationId)
    await this.session.signals.send(node, callSignal, channelScope(conversationId, channelId), { what, callId })
  }

  /** Counts a refusal of this page's call. Screens ignore refusals of other calls. */
  #isRefusedByAll(callId: string, userId: string) {
    if (this.#latest?.callId !== callId) return true
    this.#latest.undecided.delete(userId)
    return this.#latest.undecided.size === 0
  }
}

export const callsOf = part((session: Session) => new Calls(session))
