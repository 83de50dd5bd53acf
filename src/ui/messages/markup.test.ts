/*
 * Checks how message markup is read, by comparing short written shapes instead of whole trees. One
 * table covers styles, links and inline code through `parseInline`; the other covers code blocks,
 * quotes and paragraphs through `parseBlocks`. The last test follows a text on to its plain form.
 */
import { expect, test } from 'vitest'
import { type Block, type Inline, parseBlocks, parseInline } from './markup'
import { plainTextOf } from './plain_text'

/** Writes a tree in one line, such as "bold(a) [code] <link>". */
const shapeOf = (runs: readonly Inline[]): string =>
  runs
    .map((run) => {
      if (run.kind === 'styled') return `${run.mark}(${shapeOf(run.children)})`
      // Plain text is written bare, so two plain runs side by side would look like one.
      return run.kind === 'link' ? `<${run.url}>` : run.kind === 'code' ? `[${run.text}]` : run.text
    })
    .join('')

const blockShapeOf = (block: Block) =>
  block.kind === 'codeBlock' ? `codeBlock(${block.code})` : `${block.kind}(${shapeOf(block.runs)})`

// In "***x***" the first two asterisks open bold, and the last two of the closing three end it,
// which leaves "*x*" as content. Four bars after "d" close its spoiler, but the two left over have
// nothing to open and stay text.
test.each([
  ['**b** *i* _i_ __u__ ~~s~~ ||h||', 'bold(b) italic(i) italic(i) underline(u) strike(s) spoiler(h)'],
  ['***x*** **a *b* c**', 'bold(italic(x)) bold(a italic(b) c)'],
  ['~s~ |h| ** b** **b ** **** ~~~~~', '~s~ |h| ** b** **b ** **** ~~~~~'],
  ['_a_b', '_a_b'],
  ['snake_case_name a_b_ _word_', 'snake_case_name a_b_ italic(word)'],
  ['\\*x\\* \\n', '*x* \\n'],
  ['`a` ``', '[a] ``'],
  ['*`a*`*', 'italic([a*])'],
  ['||a||||b|| c ||d||||', 'spoiler(a)spoiler(b) c spoiler(d)||'],
  [
    'See https://a.example/x_y_z*. (http://b.example/a_(b))',
    'See <https://a.example/x_y_z>*. (<http://b.example/a_(b)>)',
  ],
  ['xhttp://a http:// http://a"b http://a<b', 'xhttp://a http:// <http://a>"b <http://a><b'],
  ['*http://a/*b c* d', 'italic(<http://a/*b> c) d'],
])('%j reads as %j', (text, shape) => {
  expect(shapeOf(parseInline(text))).toBe(shape)
})

// Only one line break at the end is dropped, so a lone one still makes an empty paragraph. ">"
// quotes only with a space after it or alone on its line.
test.each([
  ['', []],
  ['\n', ['paragraph()']],
  ['a\n\nb\n\n', ['paragraph(a\n\nb\n)']],
  ['> a\n> b\nc\n>d\n>', ['quote(a\nb)', 'paragraph(c\n>d)', 'quote()']],
  ['```js\nx\n```', ['codeBlock(x)']],
  ['```a b\nc```\nz', ['codeBlock(a b\nc)', 'paragraph(z)']],
  ['x ```*c*``` y', ['paragraph(x )', 'codeBlock(*c*)', 'paragraph( y)']],
  ['a ```b', ['paragraph(a ```b)']],
  ['\\```c```', ['paragraph(``[c]``)']],
])('%j has the blocks %j', (text, shapes) => {
  expect(parseBlocks(text).map(blockShapeOf)).toEqual(shapes)
})

// The stranger isn't in the list of mentions, so the first eight characters of the id stand in for
// a name.
test('plain text keeps what is hidden hidden and names who is mentioned', () => {
  const ada = 'ada0000000000000000000000a'
  const text = `> **x** ||secret *y*||\n\`z\` <@${ada}> <@everyone> <@stranger000000000000000000>\n\`\`\`js\ncode\n\`\`\``
  expect(plainTextOf(text, [{ userId: ada, name: 'Ada' }])).toBe('x ▒▒▒▒\nz @Ada @everyone @stranger\ncode')
})
