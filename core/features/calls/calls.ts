/**
 * Rings at people, and passes on their answers. Once a call is answered, it consists of people in the voice channel of their
 * conversation.
 */
import { CoreError } from '../../../src/core_bridge/native_core'
import { part } from '../../../src/platform/part'
import { randomId } from '../../model/ids'
import { channelScope, parseScope } from '../../model/kind'
import { member } from '../../model/rows'
import type { CommunityPlace, Session } from '../../page/session'
import { Throttle } from '../../page/throttle'
import { equipmentOf } from '../voice/equipment'
import { callSignal } from '../voice/model'

const answers = new Set(['accept', 'decline', 'busy', 'cancel'])
const signals = new Set(['ring', ...answers])
const isRefusal = (what: string) => what === 'decline' || what === 'busy'
const betweenRingsMs = 3000
/** The least time between two calls of the same caller. Screens answer each call with a signal, and the node limits these. */
const betweenCallsMs = 3000

class Calls {
  /** The call that this page made last, with the people who were online then and haven't refused it. */
  #made: { readonly callId: string; readonly rung: Set<string> } | undefined
  #ringing: ReturnType<typeof setInterval> | undefined
  readonly #callers: Throttle

  constructor(private readonly session: Session) {
    this.#callers = new Throttle(session, betweenCallsMs)
    session.signals.on(callSignal, ({ node, scope, from, value: { what, callId } }) => {
      const { communityId, channelId } = parseScope(scope)
      if (channelId === undefined || session.nodeOf(communityId) !== node) return
      // only conversations have calls: nobody may ring at a whole community
      if (node.copy.communities.get(communityId)?.about?.kind === 'community') return
      if (!signals.has(what) || callId.includes(':') || session.isBlocked(from)) return
      // in a group one refusal doesn't end the call: others may still answer
      if (isRefusal(what) && from !== session.me && !this.#isLastRefusal(callId, from)) return
      const isOwn = from === session.me ? 1 : 0
      const tell = () => session.events.emit(['call', what, communityId, channelId, callId, from, isOwn].join(':'))
      if (what === 'ring') return this.#callers.ask(from, tell)
      // if the call's ring still waits in the throttle, this replaces it
      if (what === 'cancel') this.#callers.ask(from, () => {})
      tell()
    })
  }

  /** Whether there is anybody to call. People who haven't accepted the conversation yet or have left it don't count. */
  readiness(conversationId: string) {
    return this.#others(this.session.community(conversationId)).length === 0 ? 'alone' : 'ready'
  }

  async start(conversationId: string, channelId: string) {
    const present = new Set(this.session.presence.statuses.map(({ userId }) => userId))
    const others = this.#others(this.session.community(conversationId))
    const callId = randomId()
    this.#made = { callId, rung: new Set(others.filter((userId) => present.has(userId))) }
    await this.#tell(conversationId, channelId, 'ring', callId)
    return callId
  }

  async answer(conversationId: string, channelId: string, callId: string, answer: string) {
    if (!answers.has(answer)) throw new CoreError('unknown call answer')
    // screens say "busy" by themselves, which would show that an invisible person is there
    if (answer === 'busy' && this.session.isInvisible) return
    await this.#tell(conversationId, channelId, answer, callId)
  }

  /** Plays the ringtone until `stopRinging`. */
  ring() {
    this.stopRinging()
    const { cues } = equipmentOf(this.session)
    cues.ring()
    this.#ringing = setInterval(() => cues.ring(), betweenRingsMs)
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

  async #tell(conversationId: string, channelId: string, what: string, callId: string) {
    const { node } = this.session.community(conversationId)
    await this.session.signals.send(node, callSignal, channelScope(conversationId, channelId), { what, callId })
  }

  #isLastRefusal(callId: string, userId: string) {
    if (this.#made?.callId !== callId) return true
    this.#made.rung.delete(userId)
    return this.#made.rung.size === 0
  }
}

export const callsOf = part((session: Session) => new Calls(session))
