/**
 * Runs a bot that is made of blocks, one event at a time. A "wait" doesn't delay other events. Waiting runs and reminders are
 * stored, so they continue after the node was off.
 */
import { CoreError, messageOf } from '../../../src/core_bridge/native_core'
import { Owner } from '../../../src/platform/owner'
import { randomId } from '../../model/ids'
import { channel, member } from '../../model/rows'
import { dayMs, minuteMs } from '../../model/times'
import { BotMustPause, perform, StandsAboveBot, safeText } from './bot_actions'
import { BotMemory } from './bot_memory'
import { sendDirect } from './direct'
import { dueTimers } from './due_timers'
import { type Flow, readRules } from './language/flow'
import { run, type Waiting } from './language/run'
import { triggersOf } from './language/triggers'
import type { BotEvent, BotWorld } from './language/world'
import {
  isWaitingRun,
  memoryScope,
  mostReminders,
  mostWaitingRuns,
  type Pending,
  pending,
  waitsForReceiver,
} from './model'
import type { ServerBot } from './server_bot'

/** How many events may wait for this bot. Further ones are dropped, but nothing that is stored for later. */
const mostQueued = 200
/** Longer waits are split into several timers, since one can wait for 24 days at most. */
const longestTimer = dayMs

export class BlocksBot extends Owner {
  readonly #flow: Flow
  readonly #memory: BotMemory
  readonly #scope: string
  #queue: Promise<unknown> = Promise.resolve()
  #queued = 0
  #waitingRuns = 0
  #timersCheckedAt: number
  /** The latest time that the clock has shown. It is later than now if the clock has been put back. */
  #latestTime: number

  constructor(
    readonly bot: ServerBot,
    private readonly pause: (reason: string) => void,
  ) {
    super()
    this.#flow = readRules(bot.stored.rules).flow ?? { name: '', about: '', lines: [] }
    this.#memory = new BotMemory(bot.node, bot.id)
    this.#scope = memoryScope(bot.id)
    this.#timersCheckedAt = this.#memory.timersCheckedAt
    this.#latestTime = this.#timersCheckedAt
    for (const [id, later] of bot.node.rows.list(this.#scope, pending)) {
      if (isWaitingRun(later)) this.#waitingRuns++
      // `sendStored` sends it when its receiver has joined
      if (!waitsForReceiver(later)) this.#schedule(id, later.at)
    }
    const hasTimers = this.#flow.lines.some(({ block: { kind } }) => kind === 'when_time' || kind === 'when_every')
    if (hasTimers) {
      this.#checkTimers()
      this.every(minuteMs / 4, () => this.#checkTimers())
    }
  }

  get commands() {
    return this.#flow.lines.flatMap(({ block }) => (block.kind === 'when_command' ? block : []))
  }

  /** Whether any trigger could react to such an event. If none can, a message needn't even be decrypted. */
  listensTo(kind: BotEvent['kind']) {
    return this.#flow.lines.some(
      ({ block }) => block.kind === `when_${kind}` || (kind === 'message' && block.kind === 'when_command'),
    )
  }

  hear(read: () => Promise<BotEvent | undefined>) {
    this.#enqueue(async () => {
      const event = await read()
      if (event) await this.#answer(event)
    })
  }

  async #answer(event: BotEvent) {
    for (const triggerIndex of triggersOf(this.#flow, event)) {
      // a refusal ends only this trigger; the next ones still run
      await this.#run(triggerIndex + 1, event).catch((error) => {
        if (error instanceof BotMustPause || !(error instanceof CoreError)) throw error
      })
    }
  }

  /** Runs the rules from the line at `index`. */
  async #run(index: number, event: BotEvent) {
    const { node, who } = this.bot
    // a single message may set off fifty bots with a thousand conditions each
    const turn = node.turns.wait(who)
    if (turn) await turn
    try {
      const waiting = await node.turns.spend(who, () => run(this.#flow, index, event, this.#world()))
      if (waiting) await this.#storeRun(waiting)
    } finally {
      await this.#memory.save()
    }
  }

  #enqueue(work: () => Promise<void>, most = mostQueued) {
    if (this.#queued >= most) return
    this.#queued++
    this.#queue = this.#queue.then(async () => {
      this.#queued--
      if (this.ended) return
      try {
        await work()
      } catch (error) {
        if (error instanceof BotMustPause) this.pause(messageOf(error))
        else if (!(error instanceof CoreError)) console.error(error)
      }
    })
  }

  #checkTimers() {
    const now = Date.now()
    const due = dueTimers(this.#flow, this.#timersCheckedAt, now, this.#latestTime)
    this.#timersCheckedAt = now
    // if the clock was put back by a day or more, it was wrong before: forget the time that it showed
    if (now > this.#latestTime || this.#latestTime - now >= dayMs) this.#latestTime = now
    // a check that found nothing needn't be stored: if it is repeated after a restart, it finds nothing again
    if (due.length === 0) return
    this.#memory.timersCheckedAt = now
    for (const event of due) this.hear(async () => event)
  }

  async #storeRun({ seconds, index, event }: Waiting) {
    if (this.#waitingRuns >= mostWaitingRuns) return
    this.#waitingRuns++
    await this.#storePending({ at: Date.now() + seconds * 1000, index, text: '', event: JSON.stringify(event) })
  }

  async #storePending(later: Pending) {
    const id = randomId()
    await this.bot.node.changes.make(() => this.bot.node.rows.put(this.#scope, pending, id, later))
    this.#schedule(id, later.at)
  }

  /** Keeps only the id in memory, since there may be thousands. */
  #schedule(id: string, at: number) {
    const remainingMs = at - Date.now()
    if (remainingMs > longestTimer) this.after(longestTimer, () => this.#schedule(id, at))
    else this.after(Math.max(0, remainingMs), () => this.#enqueue(() => this.#runPending(id), Number.POSITIVE_INFINITY))
  }

  async #runPending(id: string) {
    const { node } = this.bot
    const later = node.rows.read(this.#scope, pending, id)
    if (!later) return
    const event: BotEvent = JSON.parse(later.event)
    const removeStored = () =>
      node.changes.make(() => {
        const stored = node.rows.read(this.#scope, pending, id)
        // `sendDirect` has stored it again if its receiver has to join the conversation first
        if (stored && !waitsForReceiver(stored)) node.rows.drop(this.#scope, pending, id)
      })
    if (isWaitingRun(later)) {
      this.#waitingRuns--
      await removeStored()
      await this.#run(later.index, event)
    } else {
      // if the node stops before `removeStored`, this is repeated; with the same id the message isn't sent twice
      await sendDirect(this.bot, event, later.text, id).finally(removeStored)
    }
  }

  /** Stores a reminder before the rules continue, so that the bot only confirms what survives a restart. */
  async #remind(text: string, minutes: number, event: BotEvent) {
    if (text.trim() === '') return
    const { rows } = this.bot.node
    const waiting = rows.list(this.#scope, pending).filter(([, later]) => {
      const { memberId }: BotEvent = JSON.parse(later.event)
      return !isWaitingRun(later) && memberId === event.memberId
    })
    if (waiting.length >= mostReminders) {
      // without an answer the person would rely on this reminder
      await perform(
        this.bot,
        { kind: 'reply', text: `You have ${waiting.length} reminders waiting already.`, buttons: [] },
        event,
      )
      // ends the run, since its next blocks may say that the reminder is set
      throw new CoreError(`has ${waiting.length} reminders waiting already`)
    }
    await this.#storePending({
      at: Date.now() + minutes * minuteMs,
      index: 0,
      text: safeText(text),
      event: JSON.stringify(event),
    })
  }

  #world(): BotWorld {
    const { bot } = this
    const memory = this.#memory
    const memberOf = (memberId: string) => bot.community?.get(member, memberId)
    return {
      now: () => Date.now(),
      random: () => Math.random(),
      mention: (memberId) => `<@${memberId}>`,
      nameOf: (memberId) => bot.nameOf(memberId),
      channelName: (channelId) => `#${bot.community?.get(channel, channelId)?.name ?? ''}`,
      hasRole: (memberId, roleId) => memberOf(memberId)?.roleIds.includes(roleId) ?? false,
      joinedAt: (memberId) => memberOf(memberId)?.joinedAt ?? 0,
      value: (scope, memberId, key) => memory.value(scope, memberId, key),
      setValue: (scope, memberId, key, value) => memory.set(scope, memberId, key, value),
      clear: (key) => memory.clear(key),
      holders: (key) => memory.holders(key).filter((memberId) => memberOf(memberId) !== undefined),
      act: async (action, event) => {
        // store the values before anybody sees their effect
        await memory.save()
        try {
          await perform(bot, action, event)
        } catch (error) {
          if (error instanceof StandsAboveBot) {
            const text = "You stand above me, so I can't change your roles."
            if (event.messageId !== '') await perform(bot, { kind: 'reply', text, buttons: [] }, event)
            throw error
          }
          // the node refuses this action: continue with the next block
          if (error instanceof BotMustPause || !(error instanceof CoreError)) throw error
        }
      },
      remind: (text, minutes, event) => this.#remind(text, minutes, event),
    }
  }
}
