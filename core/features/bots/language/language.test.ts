/*
 * Checks the rule language from end to end: blocks to text and back, the problems found in typed
 * text, and rehearsals of rules on made-up events. The earlier tests need `rulesFromBlocks`,
 * `checkRules` and `summaryOf` to agree on one wording and on the same problems. The later ones
 * play events through a `Rehearsal` and compare the recorded actions, which are printed in the
 * language itself.
 */
import { expect, test } from 'vitest'
import { conditionKinds, newBlock, newTest } from '../../../../src/ui/bots/flow_document'
import { checkRules, rulesFromBlocks, summaryOf } from './editing'
import { Rehearsal } from './rehearsal'
import { templates } from './templates'

/** Random numbers that are the same in each run, so that a failure can be repeated. */
const seededRandom = (seed: number) => () => {
  // The mask keeps the lowest 31 bits, so the seed is never negative and the quotient stays below
  // 1. An index made with `Math.floor(random() * length)` therefore can't run past the end.
  seed = (Math.imul(seed, 1_103_515_245) + 12_345) & 0x7fffffff
  return seed / 0x80000000
}

/**
 * These strain the quoting. A backslash before an n must not come back as a line break, "5" must
 * stay a text, `{a b}` needs quotes where `{arg1}` may do without, and words of the language must
 * not end a text early.
 */
const awkwardTexts = [
  '',
  ' two  blanks ',
  'say "hi" \\ and\nmore\\n',
  '“curly” and „low“',
  '{arg1}',
  '{a b}',
  '5',
  '-5',
  'in #general with buttons "x"',
  'points and the text has a link or not',
  'İstanbul’s 👩‍👩‍👧 \t tab',
]

/**
 * The order counts, because the test of new blocks compares its sentences with this list by
 * position.
 */
const kinds =
  'when_message when_command when_join when_leave when_reaction when_button when_time when_every when_event_starts if else send reply react dm add_role remove_role timeout delete_message set add clear pick poll remind wait stop'.split(
    ' ',
  )

test('every document comes back from its text unchanged', () => {
  const random = seededRandom(7)
  const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)] as T
  const several = <T>(make: () => T, least = 0) => Array.from({ length: least + Math.floor(random() * 3) }, make)
  const anyText = () => pick(awkwardTexts)

  /** A random value that the editor could set in a block. */
  const randomValue = (name: string, value: unknown): unknown => {
    if (name === 'channel') return pick(['#choose', `#${'a1'.repeat(13)}`, value])
    if (name === 'role') return pick(['@choose', '@5'])
    if (name === 'scope') return pick(['member', 'community'])
    if (name === 'op') return pick(['==', '!=', '<', '<=', '>', '>='])
    if (name === 'emoji') return pick(['👍', ':) "x"', value])
    // This field takes numbers and texts. The number 12 is printed bare and the text "5" in
    // quotes, so that both come back with their own type.
    if (name === 'value') return pick([-3, 0, 12, anyText()])
    if (name === 'conds')
      return several(() => ({ not: random() < 0.5, test: withRandomValues(newTest(pick(conditionKinds))) }), 1)
    // Gives -9 to 1990. A number outside the range of its sentence is still printed and read; it
    // only adds to `problems`.
    if (typeof value === 'number') return Math.floor(random() * 2000) - 9
    if (typeof value === 'boolean') return random() < 0.5
    return Array.isArray(value) ? several(anyText) : anyText()
  }
  // Keeps the order of the fields, because documents are compared as JSON strings. `kind` and
  // `test` stay, since they decide which other fields belong there.
  const withRandomValues = (fields: object) =>
    Object.fromEntries(
      Object.entries(fields).map(([name, value]) => [
        name,
        name === 'kind' || name === 'test' ? value : randomValue(name, value),
      ]),
    )

  for (let round = 0; round < 2000; round++) {
    // The depths from 0 to 8 ignore nesting, so lines can stand where they don't belong. Nothing
    // may get lost even then, and both directions must report the same problems.
    const lines = several(() => ({ depth: Math.floor(random() * 9), block: withRandomValues(newBlock(pick(kinds))) }))
    const document = JSON.stringify({ name: anyText(), about: anyText(), lines })
    const { text, problems } = rulesFromBlocks(document)
    expect(checkRules(text), text).toMatchObject({ blocks: document, problems })
    // The text opens with the lines for `name` and `about`, so the blocks start at the third.
    // Without its indentation, such a line equals the summary of its block.
    expect(lines.map(({ block }) => summaryOf(JSON.stringify(block)))).toEqual(
      text
        .split('\n')
        .slice(2)
        .map((line) => line.trim()),
    )
  }
})

test('new blocks read as sentences', () => {
  const read = (kind: string) => summaryOf(JSON.stringify(newBlock(kind)))
  expect(kinds.map(read)).toEqual([
    'when a message is posted',
    'when /hello is used',
    'when someone joins',
    'when someone leaves',
    'when someone reacts',
    'when the button "OK" is pressed',
    'every day at 09:00 UTC',
    'every 60 minutes',
    'when an event starts',
    'if the text contains "hello"',
    'otherwise',
    'send "Hello!"',
    'reply "Hello, {user}!"',
    'react with 👍',
    'direct message "Hello!"',
    'give the role @choose',
    'take the role @choose',
    'timeout for 10 minutes',
    'delete the message',
    "set the member's points to 0",
    "add 1 to the member's points",
    'clear points for everyone',
    'pick someone with points',
    'start a poll "Yes or no?" with answers "Yes", "No"',
    'remind "Reminder!" after 30 minutes',
    'wait 5 seconds',
    'stop',
  ])
})

test('small differences in what people type are accepted', () => {
  // The blank line gives no block, a tab indents as far as two blanks, a curly apostrophe counts
  // as a straight one, and "or" makes `any` true.
  const typed = [
    'When  someone Joins',
    '',
    '\tsend “Hello!”\r',
    '  if the member’s points is 1 or the text has a link',
    '\twait 1 second  ',
  ].join('\n')
  // `blocks` is a string, so even the order of the fields has to agree. The one problem is the
  // missing name; a missing `about` isn't reported.
  expect(checkRules(typed)).toMatchObject({
    blocks: JSON.stringify({
      name: '',
      about: '',
      lines: [
        { depth: 0, block: newBlock('when_join') },
        { depth: 1, block: newBlock('send') },
        {
          depth: 1,
          block: {
            kind: 'if',
            any: true,
            conds: [
              { not: false, test: { test: 'compare', scope: 'member', key: 'points', op: '==', value: 1 } },
              { not: false, test: { test: 'text_has_link' } },
            ],
          },
        },
        { depth: 1, block: { kind: 'wait', seconds: 1 } },
      ],
    }),
    problems: [{ line: 1, message: 'Something here is still empty.' }],
    neededPermissions: ['send'],
  })
})

test.each([
  ['  stop', 'one level deeper'],
  ['when someone joins\nstop', 'one level deeper'],
  ['when someone joins\n    stop', 'one level deeper'],
  ['when someone joins\n  when someone leaves', 'at the left edge'],
  ['when someone joins\n  otherwise', 'needs an "if"'],
  ['when someone joins\n  give the role @choose', 'has to be chosen'],
  ['when someone joins\n  send "x" in #choose', 'has to be chosen'],
  ['when someone joins\n  send ""', 'still empty'],
  ['when someone joins\n  if the text contains ""', 'still empty'],
  ['when someone joins\n  react', 'no message here'],
  ['when someone joins\n  delete the message', 'no message here'],
  ['when /"two words" is used', 'one word'],
  ['every 1 minute', 'between 5 and 10080'],
  ['every day at 24:00 UTC', 'between 0 and 23'],
  ['when a message is posted\n  reply "x" with buttons "1", "2", "3", "4", "5", "6"', '0 to 5'],
  ['when a message is posted\n  start a poll "x" with answers "1"', '2 to 10'],
  ['when someone comes', 'An example: when someone joins'],
  ['when someone joins\n  post "hello" to #general', 'An example: '],
  ['when someone joins\n  if the text has links', 'An example: if the text has a link'],
  ['when someone joins\n  send "never closed', 'An example: send "…"'],
])('%j is refused: %s', (rules, reason) => {
  // The header gives a name, since an empty one would be a second problem. The refused line has to
  // be the last of its case: for "when someone joins" with "stop" below it, 2 + 2 = 4.
  const { problems } = checkRules(`name "Bot"\nabout ""\n${rules}`)
  expect(problems).toEqual([{ line: 2 + rules.split('\n').length, message: expect.stringContaining(reason) }])
})

test('blocks that no editor makes are refused', () => {
  const line = (block: object) => JSON.stringify({ lines: [{ depth: 0, block }] })
  for (const document of ['{', '[]', '{}', line({ kind: 'toString' }), line({ kind: 'wait', seconds: '5' })]) {
    expect(() => rulesFromBlocks(document), document).toThrow("the blocks can't be read")
  }
})

const stage = {
  memberId: 'anna',
  name: 'Anna',
  roleIds: [],
  joinedAt: Date.now() - 86_400_000,
  channelId: 'general',
  channelName: 'general',
}
const rulesOf = (id: string) => templates.find((template) => template.id === id)?.rules ?? ''

/** For each ready-made bot: events in their order, with what the bot does at each. */
const stories: Readonly<Record<string, readonly (readonly [kind: string, text: string, deeds: readonly unknown[]])[]>> =
  {
    welcome: [['join', '', ['send "Welcome, @Anna! 👋" in #choose']]],
    auto_role: [['join', '', ['give the role @choose']]],
    filter: [
      ['message', 'hello', []],
      [
        'message',
        'see https://example.org',
        ['delete the message', `send "@Anna, new members can't post links yet. Warning 1 of 3."`],
      ],
      ['message', 'www.example.org', ['delete the message', expect.stringContaining('Warning 2 of 3')]],
      [
        'message',
        'http://example.org',
        ['delete the message', expect.stringContaining('Warning 3 of 3'), 'timeout for 60 minutes'],
      ],
      ['message', 'http://example.org', ['delete the message', expect.stringContaining('Warning 1 of 3')]],
    ],
    levels: [
      ...Array.from({ length: 19 }, () => ['message', 'hi', []] as const),
      ['message', 'hi', ['send "🎉 @Anna reached level 1!"']],
      ['message', '/rank', ['reply "Anna: level 1, 210 XP"']],
    ],
    giveaway: [
      ['message', '/draw', ['reply "Nobody has joined yet."']],
      ['message', '/giveaway a cake', ['send "🎁 Giveaway: a cake" with buttons "Join"']],
      ['button', 'Join', ['send "Anna has joined."']],
      ['button', 'Join', []],
      ['message', '/draw', ['send "🎉 @Anna wins!"']],
      ['message', '/draw', ['reply "Nobody has joined yet."']],
    ],
    reminders: [
      ['message', '/remind 30 Check the oven', ['remind "Check the oven" after 30 minutes', 'react with ⏰']],
      ['message', '/remind me', ['reply "Write it like this: /remind 30 Check the oven"']],
    ],
    polls: [['message', '/poll Pizza tonight?', ['start a poll "Pizza tonight?" with answers "Yes", "No"']]],
    fun: [
      ['message', '/roll', [expect.stringMatching(/^reply "🎲 [1-6]"$/)]],
      ['message', '/8ball Will it rain?', [expect.stringMatching(/^reply "🎱 (Yes|No|Maybe|Ask again later)\."$/)]],
    ],
    announce: [['every', '', ['send "" in #choose']]],
    empty: [['message', '/Hello', ['reply "Hello, @Anna!"']]],
  }

test.each(Object.entries(stories))('the ready-made bot "%s" does what it says', async (id, story) => {
  // One object serves the whole story, so that values carry over: the filter's warnings go 1, 2, 3
  // and then 1 again, and the level comes with the twentieth message.
  const rehearsal = new Rehearsal()
  const rules = rulesOf(id)
  for (const [eventKind, text, deeds] of story) {
    const { actions } = await rehearsal.try(rules, { eventKind, text, line: 3 }, stage)
    const noticed = actions.filter((action) => !action.startsWith('set '))
    expect(noticed, text).toEqual(deeds)
  }
})

test('a test shows which values the bot would set', async () => {
  const attempt = { eventKind: 'message', text: 'hi', line: 3 }
  const { actions } = await new Rehearsal().try(rulesOf('levels'), attempt, stage)
  // The rehearsal records a value as text, so a number is in quotes here, while the number 0 in a
  // new `set` block is printed bare.
  expect(actions[0]).toMatch(/^set the member's \w+ to "\d+"$/)
})

test('ready-made bots have the editor’s format, and lack only what people have to choose', () => {
  for (const { id, rules } of templates) {
    const { blocks = '', problems } = checkRules(rules)
    expect(rulesFromBlocks(blocks).text, id).toBe(rules)
    // This goes by the wording of the messages: without "chosen" or "empty" in them, templates
    // that wait for a choice would fail here.
    expect(
      problems.filter(({ message }) => !/chosen|empty/.test(message)),
      id,
    ).toEqual([])
  }
})

test('conditions, branches, waits and limits run the right lines', async () => {
  const rules = `name "Bot"
about ""
when a message is posted
  if the text matches "a*b*c" and not the text contains "x"
    if a chance of 0 percent
      send "never"
    wait 5 seconds
    send "{args2} {unknown}"
  otherwise
    if any of: the text contains "x"
      stop
    send "neither"
  send "end"
when a message is posted
  if the text contains "flood"
    send "1"
    send "2"
    send "3"
    send "4"
    send "5"
    send "6"`
  const say = (text: string) => new Rehearsal().try(rules, { eventKind: 'message', text, line: 3 }, stage)
  // `{args2}` gives the text from the second word on, and the `{user}` within it isn't filled
  // again. A chance of 0 percent never holds, so 5 isn't in `matched`.
  expect(await say('A b, {user} c')).toEqual({
    matched: [3, 4, 14],
    actions: ['wait 5 seconds', 'send "b, {user} c {unknown}"', 'send "end"'],
    note: undefined,
  })
  const { actions } = await new Rehearsal().try(
    `when a message is posted\n  send "{args1}{args3}{args9}{arg3}{args}"`,
    { eventKind: 'message', text: ' a  b \n c ', line: 1 },
    stage,
  )
  // The event's text is trimmed first. `{args1}` and `{args}` then give all of it, `{args3}` and
  // `{arg3}` give "c", and `{args9}` gives nothing, because there is no ninth word.
  expect(actions).toEqual(['send "a  b \\n ccca  b \\n c"'])
  // `stop` ends the first rule, so its "end" isn't sent, but the second trigger on 14 still runs.
  expect(await say('xabc')).toMatchObject({ matched: [3, 9, 10, 14], actions: [] })
  // The sixth send of the second rule fails. What was recorded before it stays in `actions`, and
  // the error becomes the `note`.
  expect(await say('flood')).toMatchObject({
    matched: [3, 9, 14, 15],
    actions: ['send "neither"', 'send "end"', 'send "1"', 'send "2"', 'send "3"', 'send "4"', 'send "5"'],
    note: 'the bot is sending too many messages',
  })
})
