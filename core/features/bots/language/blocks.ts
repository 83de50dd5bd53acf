/** The blocks and conditions of bot rules: the sentence that each is written as, the values in it, and their limits. */
import { longestButton, longestText, mostButtons } from '../../../model/rows'
import type { LineReader } from './line_reader'
import {
  amount,
  channel,
  choice,
  emoji,
  minutesText,
  type Notation,
  orNone,
  role,
  spanOf,
  text,
  texts,
  type ValueOf,
  whole,
  word,
} from './notations'
import { problems } from './problems'
import { isRecord, oneOf, sentence } from './sentence'

const message = text(longestText)
const key = word('points')
const buttons = texts(0, mostButtons, longestButton)
/**
 * 10,080 minutes, the upper limit for both `when_every` and `timeout`.
 */
const weekMinutes = 7 * 24 * 60

const scope = choice([
  ['member', "the member's"],
  ['community', "the community's"],
])
export type Scope = ValueOf<typeof scope>

/** In the order in which they are tried: "is less than" has to come before "is", which it starts with. */
const comparison = choice([
  ['<', 'is less than'],
  ['<=', 'is at most'],
  ['>', 'is more than'],
  ['>=', 'is at least'],
  ['!=', 'is not'],
  ['==', 'is'],
])

/**
 * Each key becomes the `test` of a condition, by which `holds` chooses what to evaluate. The names
 * in braces become the fields that it reads there, such as `days` or `percent`, so renaming one
 * changes the stored blocks as well.
 */
const tests = {
  text_contains: sentence('the text contains {text}', { text: text(200) }),
  text_matches: sentence('the text matches {pattern}', { pattern: text(200) }),
  text_has_link: sentence('the text has a link', {}),
  has_role: sentence('the member has the role {role}', { role }),
  joined_within: sentence('the member joined within {days}', { days: spanOf('day', 1, 3650) }),
  channel_is: sentence('the channel is {channel}', { channel }),
  compare: sentence('{scope} {key} {op} {value}', { scope, key, op: comparison, value: amount }),
  chance: sentence('a chance of {percent} percent', { percent: whole(0, 100) }),
}

/**
 * "not the text has a link" becomes `not: true` with the test `text_has_link`. The empty wording
 * has to stay last: every line starts with it, so "not " would never be tried after it.
 */
const condition = sentence('{not}{test}', {
  not: choice([
    [true, 'not '],
    [false, ''],
  ]),
  test: oneOf('test', tests),
})
export type Condition = ValueOf<typeof condition>

interface Conditions {
  /** True if one of the conditions is enough, false if all of them have to hold. */
  readonly any: boolean
  /**
   * Never empty in a valid block, since "if" needs at least one condition to be readable.
   */
  readonly conds: readonly Condition[]
}

/**
 * "if A and B" or "if A or B". A single condition with `any` is written "if any of: A", so that reading gives the same value.
 */
const conditions: Notation<Conditions> = {
  // Guards blocks that come as JSON from the editor, so each condition is checked as well, not
  // only the list.
  is: (value): value is Conditions =>
    isRecord(value) &&
    typeof value.any === 'boolean' &&
    Array.isArray(value.conds) &&
    value.conds.length > 0 &&
    value.conds.every(condition.is),
  // With `any`, two conditions give "if A or B", where the joint already tells the meaning. One
  // condition has no joint, hence the prefix.
  print: ({ any, conds }) =>
    `if ${any && conds.length === 1 ? 'any of: ' : ''}${conds.map(condition.print).join(any ? ' or ' : ' and ')}`,
  // Undefined means that the line isn't a readable "if".
  read: (line: LineReader) => {
    if (!line.skip('if ')) return undefined
    const isAny = line.skip('any of: ')
    const conds: Condition[] = []
    let joint: string | undefined
    do {
      const next = condition.read(line)
      if (!next) return undefined
      conds.push(next)
      // The first joint decides for the whole line, because "and" and "or" can't be mixed. In "if
      // A and B or C" reading stops before " or C", and `readAll` then rejects the line as it
      // isn't at its end. After "any of: " only " or " is accepted. At the end of a line " and "
      // is chosen, which isn't found, so the loop ends.
      joint ??= isAny || line.text.startsWith(' or ', line.at) ? ' or ' : ' and '
    } while (line.skip(joint))
    // "if A" gives false, "if any of: A" and "if A or B" give true.
    return { any: isAny || (conds.length > 1 && joint === ' or '), conds }
  },
  sample: `if ${condition.sample}`,
  // Too many conditions are reported first, otherwise only the first condition with a problem.
  problem: ({ conds }) =>
    conds.length > 10 ? problems.notSoMany(1, 10) : conds.map((one) => condition.problem?.(one)).find(Boolean),
}

/**
 * Each key becomes the `kind` of a block, and each name in braces one of its fields. Two naming
 * rules matter elsewhere: kinds that begin with `when_` are triggers, and `problemsOf` counts the
 * different values of a field called `key` towards the limit on keys.
 */
const blocks = {
  when_message: sentence('when a message is posted[ in {channel}]', { channel: orNone(channel) }),
  when_command: sentence('when /{name} is used[ followed by {args}][ described as {description}]', {
    name: word('hello'),
    description: text(100),
    args: text(100),
  }),
  when_join: sentence('when someone joins', {}),
  when_leave: sentence('when someone leaves', {}),
  when_reaction: sentence('when someone {removed}[ with {emoji}][ in {channel}]', {
    removed: choice([
      [false, 'reacts'],
      [true, 'takes a reaction back'],
    ]),
    emoji: orNone(emoji),
    channel: orNone(channel),
  }),
  when_button: sentence('when the button {id} is pressed', { id: text(longestButton) }),
  when_time: sentence('every day at {hour}:{minute} UTC', {
    hour: whole(0, 23, { digits: 2 }),
    minute: whole(0, 59, { digits: 2 }),
  }),
  when_every: sentence('every {minutes}', { minutes: spanOf('minute', 5, weekMinutes) }),
  when_event_starts: sentence('when an event starts', {}),
  if: conditions,
  else: sentence('otherwise', {}),
  send: sentence('send {text}[ in {channel}][ with buttons {buttons}]', {
    text: message,
    channel: orNone(channel),
    buttons,
  }),
  reply: sentence('reply {text}[ with buttons {buttons}]', { text: message, buttons }),
  react: sentence('react[ with {emoji}]', { emoji: orNone(emoji) }),
  dm: sentence('direct message {text}', { text: message }),
  add_role: sentence('give the role {role}', { role }),
  remove_role: sentence('take the role {role}', { role }),
  timeout: sentence('timeout for {minutes}', { minutes: spanOf('minute', 1, weekMinutes) }),
  delete_message: sentence('delete the message', {}),
  set: sentence('set {scope} {key} to {value}', { scope, key, value: amount }),
  add: sentence('add {amount} to {scope} {key}', { scope, key, amount: whole(-1_000_000, 1_000_000) }),
  clear: sentence('clear {key} for everyone', { key }),
  pick: sentence('pick someone with {key}', { key }),
  poll: sentence('start a poll {question}[ with answers {options}]', {
    question: text(300),
    options: texts(2, 10, 100),
  }),
  remind: sentence('remind {text} after {minutes}', { text: message, minutes: minutesText }),
  wait: sentence('wait {seconds}', { seconds: spanOf('second', 1, 3600) }),
  stop: sentence('stop', {}),
}

/**
 * Reads, prints and checks any single block. The types below are derived from it, so a sentence
 * added above becomes part of `Block` without further changes.
 */
export const blockNotation = oneOf('kind', blocks)
export type Block = ValueOf<typeof blockNotation>
export type BlockKind = Block['kind']
/**
 * The block of one kind with its own fields: `BlockOf<'if'>` has `any` and `conds`, for example.
 */
export type BlockOf<K extends BlockKind> = Extract<Block, { readonly kind: K }>

type Trigger = Extract<Block, { readonly kind: `when_${string}` }>

/**
 * The same prefix as in the type `Trigger`. Both have to change together, as the compiler doesn't
 * compare them.
 */
export const isTrigger = (block: Block): block is Trigger => block.kind.startsWith('when_')

/** An example of each sentence. `readRules` suggests the nearest one for a line that it can't read. */
export const examples: readonly string[] = [
  ...Object.values(blocks).map(({ sample }) => sample),
  ...Object.values(tests).map(({ sample }) => `if ${sample}`),
]
