/**
 * A core for the tests of screens: it answers just the operations that a test names and fails loudly for any other, so
 * that a test shows everything its screen asks for. As with a node and a line, answers come later, and not in the order in
 * which they were asked for.
 */
import * as core from './core'
import { dataReply, errorReply } from './link'
import { type CoreLibrary, NativeCore } from './native_core'
import { contentHash, type Operation } from './operations'
import { decode, text } from './wire'

type Declared = typeof core
type Answered<O> = O extends Operation<infer A, infer R> ? ((args: A) => R | Promise<R>) | R : never

/** An operation's name with its answer, or with a function from its arguments to its answer. */
export type Answers = {
  [N in keyof Declared as Declared[N] extends { readonly number: number } ? N : never]?: Answered<Declared[N]>
}

/** What screens are drawn from lies in the page: the core has it at once. */
const known: readonly string[] = [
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
  /** Everything that was asked, in order. */
  readonly calls: Call[] = []
  /** Operations that no answer was given for. */
  readonly unanswered: string[] = []
  readonly #operations = new Map<number, Operation<unknown, unknown>>()
  readonly #listeners = new Set<{ readonly name: string; readonly post: (message: Uint8Array) => void }>()

  constructor(readonly answers: Answers) {
    for (const value of Object.values(core)) {
      if ('number' in value) this.#operations.set(value.number, value)
    }
  }

  /** The arguments of every call of one operation. */
  asked(name: keyof Answers) {
    return this.calls.filter((call) => call.name === name).map((call) => call.args)
  }

  /** Sends an event to whoever listens to a stream. */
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
    const arrived = this.#arrival(number)
    try {
      const { operation, value } = this.#run(number, args)
      return dataReply(operation.result, await value)
    } catch (error) {
      return errorReply(error)
    } finally {
      await arrived
    }
  }

  /** Each answer takes another time, and the same one in every run. */
  #arrival(number: number) {
    const name = this.#operations.get(number)?.name ?? ''
    if (known.includes(name)) return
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
