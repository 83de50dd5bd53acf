/**
 * Runs rules on made-up events for the editor's test mode. Nothing is posted. Values that the rules set are kept only in this
 * object.
 */
import type { TestRunView } from '../../../../src/core_bridge/core'
import { CoreError, messageOf } from '../../../../src/core_bridge/native_core'
import { blockNotation, type Scope } from './blocks'
import { type Flow, lineNumberInText, readRules } from './flow'
import { run } from './run'
import { triggersOf } from './triggers'
import type { BotAction, BotEvent, BotValue, BotWorld } from './world'

/** The person who tests the rules, and the channel in which the made-up events happen. */
export interface Stage {
  readonly memberId: string
  readonly name: string
  readonly roleIds: readonly number[]
  readonly joinedAt: number
  readonly channelId: string
  /**
   * Without the `#`, which `#worldOf` adds.
   */
  readonly channelName: string
}

interface Attempt {
  readonly eventKind: string
  /**
   * For a "time" event this is the time of day, such as 9:05. For the others it is trimmed and
   * becomes the event's text.
   */
  readonly text: string
  /** The selected line. It decides which "every …" trigger is tested. */
  readonly line: number
}

const eventKinds = ['message', 'join', 'leave', 'reaction', 'button', 'time', 'every'] as const

/** The index of the "every …" trigger that the selected line belongs to, else of the first one. */
const timerIndex = ({ lines }: Flow, selectedLine: number) => {
  const isTimer = (at: number) => lines[at]?.block.kind === 'when_every'
  // The last line without indentation, at or above the selected one, is its trigger. If there is
  // none, the index is -1, `isTimer` is false and the first "every …" trigger is taken. Rules
  // without such a trigger give -1.
  const index = lines.findLastIndex((_, at) => lineNumberInText(at) <= selectedLine && lines[at]?.depth === 0)
  return isTimer(index) ? index : lines.findIndex((_, at) => isTimer(at))
}

const timeOfDay = (text: string) => {
  const [, hour = '', minute = ''] = /^\s*(\d{1,2}):(\d\d)\s*$/.exec(text) ?? []
  // `Number('')` is 0 and would pass as an hour, so a text that doesn't match is caught by the
  // empty check. 9:05 becomes 09:05, while 24:00 and 9:5 are refused.
  if (hour === '' || Number(hour) > 23 || Number(minute) > 59) throw new CoreError('a time is HH:MM')
  return `${hour.padStart(2, '0')}:${minute}`
}

export class Rehearsal {
  /**
   * The outer key is the scope and the name, such as "member points". The inner one is the
   * member's id, or an empty text for the community. A new `try` doesn't empty this, so values
   * last from one attempt to the next, even if the rules change.
   */
  readonly #values = new Map<string, Map<string, BotValue>>()

  async try(rules: string, { eventKind, text, line }: Attempt, stage: Stage): Promise<TestRunView> {
    const { flow, unreadable } = readRules(rules)
    const [problem] = unreadable
    // Only the first unreadable line is named. A role or channel that is still unchosen doesn't
    // prevent a run.
    if (!flow) throw new CoreError(`its definition has problems: ${problem?.message}`)
    const kind = eventKinds.find((known) => known === eventKind)
    if (!kind) throw new CoreError('unknown test event')
    const event: BotEvent = {
      kind,
      memberId: kind === 'time' || kind === 'every' ? '' : stage.memberId,
      channelId: kind === 'message' || kind === 'reaction' || kind === 'button' ? stage.channelId : '',
      messageId: '',
      text: kind === 'time' ? timeOfDay(text) : text.trim(),
      ...(kind === 'every' && { index: timerIndex(flow, line) }),
    }
    const matched = new Set<number>()
    const actions: string[] = []
    const world = this.#worldOf(stage, actions)
    /** For triggers, and for each "if" or "otherwise" whose blocks run. */
    const markMatched = (index: number) => matched.add(lineNumberInText(index))
    let note: string | undefined
    // One `try` spans all triggers: an error also ends those that haven't run yet. What `matched`
    // and `actions` hold by then is still returned.
    try {
      for (const triggerIndex of triggersOf(flow, event)) {
        markMatched(triggerIndex)
        // `run` returns at each "wait"; here nobody waits
        let waiting = await run(flow, triggerIndex + 1, event, world, markMatched)
        // A rule can wait several times. Each wait is recorded, and the run goes on from the index
        // and the event that it returned.
        while (waiting) {
          actions.push(blockNotation.print({ kind: 'wait', seconds: waiting.seconds }))
          waiting = await run(flow, waiting.index, waiting.event, world, markMatched)
        }
      }
    } catch (error) {
      note = messageOf(error)
    }
    return { matched: [...matched], actions, note }
  }

  #worldOf(stage: Stage, actions: string[]): BotWorld {
    // A missing map is stored at once, so that `setValue` writes into one that is kept.
    const valuesOf = (scope: Scope, key: string) => {
      const name = `${scope} ${key}`
      const values = this.#values.get(name) ?? new Map<string, BotValue>()
      this.#values.set(name, values)
      return values
    }
    const owner = (scope: Scope, memberId: string) => (scope === 'member' ? memberId : '')
    return {
      now: () => Date.now(),
      random: () => Math.random(),
      mention: () => `@${stage.name}`,
      nameOf: () => stage.name,
      channelName: () => `#${stage.channelName}`,
      hasRole: (_memberId, roleId) => stage.roleIds.includes(roleId),
      joinedAt: () => stage.joinedAt,
      value: (scope, memberId, key) => valuesOf(scope, key).get(owner(scope, memberId)) ?? 0,
      setValue: (scope, memberId, key, value) => {
        valuesOf(scope, key).set(owner(scope, memberId), value)
        // The value is recorded as a text, so 10 appears as "10" in quotes.
        actions.push(blockNotation.print({ kind: 'set', scope, key, value: String(value) }))
      },
      clear: (key) => {
        valuesOf('member', key).clear()
        valuesOf('community', key).clear()
      },
      // A value of 0 counts as having none, just as `value` gives 0 for a member without an entry.
      holders: (key) => [...valuesOf('member', key)].flatMap(([memberId, value]) => (value === 0 ? [] : [memberId])),
      act: async (action: BotAction) => {
        actions.push(blockNotation.print(action))
      },
      remind: async (text, minutes) => {
        actions.push(blockNotation.print({ kind: 'remind', text, minutes: String(minutes) }))
      },
    }
  }
}
