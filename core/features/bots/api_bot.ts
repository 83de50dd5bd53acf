/**
 * Delivers events to the program of an API bot, in their order. The program fetches them, or has them sent to an address.
 * Undelivered events are kept in memory for a day.
 */
import { createHmac } from 'node:crypto'
import { postToWeb } from '../../../host/system/web'
import { CoreError, messageOf } from '../../../src/core_bridge/native_core'
import { Owner } from '../../../src/platform/owner'
import { sameBytes } from '../../model/keys'
import { dayMs } from '../../model/times'
import type { Share } from '../../node/shares'
import type { BotEvent } from './language/world'
import { mayStillManage } from './secrets'
import type { ServerBot } from './server_bot'

const lifetimeMs = dayMs
const mostWaiting = 1000
const timeoutMs = 10_000
/** Pauses between attempts to send an event. The last one is used for all further attempts. */
const pauses = [5000, 30_000, 120_000, 600_000]

interface SentEvent {
  /** Grows from event to event, also over restarts of the node. */
  readonly number: number
  readonly kind: BotEvent['kind']
  /** The conversation in which it happened; empty if it was in the bot's community. */
  readonly conversation: string
  readonly channel: string
  readonly message: string
  readonly member: string
  readonly name: string
  readonly text: string
  readonly removed: boolean
}

export class ApiBot extends Owner {
  /** Why the last attempt failed; empty if it worked. */
  error = ''
  #waiting: { readonly event: SentEvent; readonly at: number }[] = []
  #lastNumber = Date.now() * 1000
  /** Ends the wait of requests that came when there were no events. */
  #wakeWaiting: (() => void)[] = []
  #isSending = false
  #lastRead: Promise<unknown> = Promise.resolve()
  #failures = 0
  /** If the node runs out of memory, the account whose bots have most events waiting loses them. */
  readonly #memory: Share

  constructor(
    readonly bot: ServerBot,
    /**
     * The same bot before it was changed. This one takes over its waiting events, unless the token is new: then another program
     * would get them.
     */
    before?: ApiBot,
  ) {
    super()
    const holder = { from: 'bots', accountId: bot.stored.holderId }
    this.#memory = bot.node.memory.share(holder, () => {
      this.#waiting = []
    })
    this.own(() => this.#memory.resize(0))
    if (!before || !sameBytes(before.bot.stored.secretDigest, bot.stored.secretDigest)) return
    this.#waiting = before.#waiting
    this.#lastNumber = before.#lastNumber
    this.#send()
  }

  listensTo() {
    return true
  }

  hear(read: () => Promise<BotEvent | undefined>) {
    this.#lastRead = this.#lastRead.then(async () => {
      const heard = await read().catch(() => undefined)
      if (heard && !this.ended) this.#queue(heard)
    })
  }

  #queue(received: BotEvent) {
    const { kind, channelId: channel, messageId: message, memberId: member, text } = received
    const { removed = false, conversationId: conversation = '' } = received
    const name = this.bot.nameOf(member)
    const event = { number: ++this.#lastNumber, kind, conversation, channel, message, member, name, text, removed }
    const oldestAt = Date.now() - lifetimeMs
    this.#waiting = [...this.#waiting, { event, at: Date.now() }].filter(({ at }) => at > oldestAt).slice(-mostWaiting)
    // a character takes two bytes
    this.#memory.resize(this.#waiting.reduce((all, waiting) => all + 2 * waiting.event.text.length, 0))
    for (const wake of this.#wakeWaiting.splice(0)) wake()
    this.#send()
  }

  /**
   * The events after `number`; earlier ones count as delivered. If there are none yet, waits for the next one, up to `waitMs`.
   */
  async next(number: number, waitMs: number, gone: AbortSignal) {
    const undelivered = () => {
      this.#waiting = this.#waiting.filter(({ event }) => event.number > number)
      return this.#waiting.map(({ event }) => event)
    }
    if (undelivered().length > 0) return undelivered()
    // a program has one request open at a time: answer the earlier one
    for (const wake of this.#wakeWaiting.splice(0)) wake()
    await new Promise<void>((resolve) => {
      this.#wakeWaiting.push(resolve)
      this.after(waitMs, resolve)
      gone.addEventListener('abort', () => resolve(), { once: true })
    })
    // the holder of the token may have lost the right to it while this waited
    const { communityId, holderId } = this.bot.stored
    return mayStillManage(this.bot.node, communityId, holderId) ? undelivered() : []
  }

  async #send() {
    const { eventsAddress, signingSecret, communityId, listenerId } = this.bot.stored
    const [first] = this.#waiting
    if (eventsAddress === '' || !first || this.#isSending || this.ended) return
    if (!mayStillManage(this.bot.node, communityId, listenerId)) return
    this.#isSending = true
    const body = JSON.stringify(first.event)
    const timestamp = String(Math.floor(Date.now() / 1000))
    const signature = createHmac('sha256', signingSecret).update(`${timestamp}.${body}`).digest('hex')
    const headers = {
      'Content-Type': 'application/json',
      'Velwyn-Timestamp': timestamp,
      'Velwyn-Signature': signature,
    }
    const allowsPrivate = this.bot.node.settings.botsReachPrivate
    const problem = await postToWeb(eventsAddress, body, headers, {
      timeoutMs,
      allowsPrivate,
    }).catch((error) => (error instanceof CoreError ? messageOf(error) : "couldn't reach that node"))
    this.#isSending = false
    this.error = problem
    if (problem !== '') {
      this.after(pauses[Math.min(this.#failures++, pauses.length - 1)] ?? 0, () => this.#send())
      return
    }
    this.#failures = 0
    this.#waiting = this.#waiting.filter((one) => one !== first)
    this.#send()
  }
}
