/*
 * Checks which lines `hookText` picks out of webhook bodies and in which order. A table pairs each
 * payload with the expected message, and every row is sent through both the JSON and the form
 * route, which have to agree. A second test covers bodies that aren't JSON and the limits on
 * depth, list length and lines.
 */
import { expect, test } from 'vitest'
import { hookText } from './hook_text'

// The expected texts also show what is left out: the second "firing" of the alert is a repeated
// line, and the amount 2000 is skipped because nested fields are followed only if they hold
// objects.
test.each<[string, unknown, string]>([
  ['a plain message', { content: 'Hello!', username: 'Somebody', avatar_url: 'https://example.org/a.png' }, 'Hello!'],
  [
    'a card with fields',
    { text: '', attachments: [{ title: 'Disk', text: 'nearly full', fields: [{ title: 'Used', value: '93 %' }] }] },
    'Disk\nnearly full\nUsed\n93 %',
  ],
  [
    'alerts of a monitor',
    {
      status: 'firing',
      alerts: [
        {
          status: 'firing',
          labels: { alertname: 'HighLoad', severity: 'critical' },
          annotations: { summary: 'Load is 40' },
          generatorURL: 'https://monitor.example.org/1',
        },
      ],
    },
    'firing\nHighLoad · critical\nLoad is 40\nhttps://monitor.example.org/1',
  ],
  [
    'commits',
    {
      ref: 'refs/heads/main',
      repository: { full_name: 'garden/shed', html_url: 'https://code.example.org/garden/shed' },
      commits: [{ id: 'a1', message: 'Mend the door', url: 'https://code.example.org/a1' }],
    },
    'garden/shed\nhttps://code.example.org/garden/shed\nMend the door\nhttps://code.example.org/a1',
  ],
  [
    'a build',
    {
      action: 'completed',
      workflow_run: { name: 'Tests', conclusion: 'failure', html_url: 'https://ci.example.org/7' },
    },
    'completed\nTests · failure\nhttps://ci.example.org/7',
  ],
  [
    'a payment',
    { type: 'payment.succeeded', data: { object: { description: 'Ticket', amount: 2000 } } },
    'payment.succeeded\nTicket',
  ],
  [
    'a link with its text',
    { text: 'Open <https://example.org/7|build 7>, or <https://example.org>, if 1 < 2 | 3 > 2' },
    'Open build 7 (https://example.org/7), or https://example.org, if 1 < 2 | 3 > 2',
  ],
  ['a list', ['one', { text: 'two' }], 'one\ntwo'],
  ['nothing to say', { id: 5, nested: { odd: true } }, ''],
])('%s reads well', (_what, payload, text) => {
  const json = JSON.stringify(payload)
  expect(hookText('application/json', json)).toBe(text)
  // Encoding turns blanks into "+", so the body still counts as a form.
  expect(hookText('application/x-www-form-urlencoded', String(new URLSearchParams({ payload: json })))).toBe(text)
})

test('plain text and forms are read too, and the result is limited', () => {
  expect(hookText('text/plain', 'Build 7 is {done}')).toBe('Build 7 is {done}')
  expect(hookText('application/x-www-form-urlencoded', 'text=Hello+you')).toBe('Hello you')
  // Without "=" this isn't taken for a form, whatever its type says.
  expect(hookText('application/x-www-form-urlencoded', 'Build 7 is done')).toBe('Build 7 is done')
  // Reading stops after a few levels, long before the 1 in the middle.
  const deep = `${'{"data":'.repeat(9000)}1${'}'.repeat(9000)}`
  expect(hookText('application/json', deep)).toBe('')
  // Ten entries are read, giving t0 to t9 and one "x", as repeated lines are dropped: 11 lines.
  const long = JSON.stringify({ embeds: Array.from({ length: 9999 }, (_, i) => ({ title: `t${i}`, embeds: ['x'] })) })
  expect(hookText('application/json', long).split('\n').length).toBeLessThanOrEqual(20)
})
