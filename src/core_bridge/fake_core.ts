/**
 * A core for tests of views. It answers only the operations for which the test gives an answer, and fails for all others, so
 * that a test shows everything that its view asks for. Answers come after different delays, as over a network, and so not
 * always in the order of the calls.
 */
import * as core from './core'
import { dataReply, errorReply } from './link'
import { type CoreLibrary, NativeCore } from './native_core'
import { contentHash, type Operation } from './operations'
import { decode, text } from './wire'

type Declared = typeof core
type AnswerTo<O> = O extends Operation<infer A, infer R> ? ((args: A) => R | Promise<R>) | R : never

/** An operation's name with its answer, or with a function from its arguments to its answer. */
export type Answers = {
  [N in keyof Declared as Declared[N] extends { readonly number: number } ? N : never]?: AnswerTo<Declared[N]>
}

/** Operations that are answered without a delay, because the real core has their data in memory. */
const answeredAtOnce: readonly string[] = [
  'blockedIds',
  'communities',
  'communitiesUpdate',
  'communityEmojis',
  'dataChanged',
  'dueReminders',
  'friendNews',
  'getSetting',
  'markRead',
  'markThreadRead',
  'memberNames',
  'membersUpdate',
  'moderation',
  'moderationUpdate',
  'newMessages',
  'outbox',
  'scheduledEvents',
  'setSetting',
  'statuses',
  'voiceStatus',
] satisfies readonly (keyof Answers)[]

interface Call {
  readonly name: string
  readonly args: unknown
}

class FakeCore implements CoreLibrary {
  readonly contentHash = contentHash()
  /** All calls, in order. */
  readonly calls: Call[] = []
  /** Operations that were called though the test gives no answer for them. */
  readonly unanswered: string[] = []
  readonly #operations = new Map<number, Operation<unknown, unknown>>()
  readonly #listeners = new Set<{ readonly name: string; readonly post: (message: Uint8Array) => void }>()

  constructor(readonly answers: Answers) {
    for (const value of Object.values(core)) {
      if ('number' in value) this.#operations.set(value.number, value)
    }
  }

  /** How one operation was called: the arguments of each call, in order. */
  asked(name: keyof Answers) {
    return this.calls.filter((call) => call.name === name).map((call) => call.args)
  }

  /** Sends an event to all listeners of a stream. */
  post(stream: 'eventStream' | 'gameHints', event: string) {
    for (const { name, post } of this.#listeners) if (name === stream) post(dataReply(text, event))
  }

  #run(number: number, args: Uint8Array) {
    const operation = this.#operations.get(number)
    if (!operation) throw new Error(`There is no operation ${number}.`)
    const { name } = operation
    const values = decode(operation.args, args)
    this.calls.push({ name, args: values })
    if (!(name in this.answers)) {
      this.unanswered.push(name)
      throw new Error(`The test gives no answer for ${name}(${JSON.stringify(values)}).`)
    }
    const answer = this.answers[name as keyof Answers] as unknown
    return { operation, value: typeof answer === 'function' ? answer(values) : answer }
  }

  async call(number: number, args: Uint8Array) {
    const delay = this.#delay(number)
    try {
      const { operation, value } = this.#run(number, args)
      return dataReply(operation.result, await value)
    } catch (error) {
      return errorReply(error)
    } finally {
      await delay
    }
  }

  /** Delays differ from call to call, but are the same in every run. */
  #delay(number: number) {
    const name = this.#operations.get(number)?.name ?? ''
    if (answeredAtOnce.includes(name)) return
    const times = this.calls.filter((call) => call.name === name).length
    return new Promise((done) => setTimeout(done, 5 + ((number * 31 + times * 17) % 56)))
  }

  callSync(number: number, args: Uint8Array) {
    try {
      const { operation, value } = this.#run(number, args)
      return dataReply(operation.result, value)
    } catch (error) {
      return errorReply(error)
    }
  }

  listen(number: number, post: (message: Uint8Array) => void) {
    const name = this.#operations.get(number)?.name ?? ''
    this.calls.push({ name, args: {} })
    const listener = { name, post }
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }
}

/** Connects a fresh fake core in place of the last one. */
export const connectFakeCore = (answers: Answers) => {
  NativeCore.disconnect()
  const fake = new FakeCore(answers)
  NativeCore.init(fake, contentHash())
  return fake
}
