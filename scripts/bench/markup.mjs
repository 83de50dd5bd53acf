/** Reading the worst messages that a stranger can write: the time may not grow faster than their length. */
import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../prepare.mjs'

const { module } = await runnerImport(join(root, 'src/ui/messages/markup.ts'))

const fill = (part, length) => part.repeat(Math.ceil(length / part.length)).slice(0, length)

const messages = {
  'plain text': (length) => fill('lorem ipsum dolor sit amet ', length),
  'ten thousand markers': (length) => fill('*a ', length),
  'markers of every kind': (length) => fill('*a _b **c __d ~~e ||f ', length),
  'deep nesting': (length) => fill('~~a ||b ', length / 2) + fill('||~~', length / 2),
  'marks in marks': (length) => fill('***a *b** __c _d__ e* _', length),
  'endless links': (length) => fill('http://a.example/(b) ', length),
  'one endless link': (length) => fill('http://', length),
  'brackets behind a link': (length) => `http://a${fill('(', length / 2)}${fill(')', length / 2)}`,
  backticks: (length) => fill('`` ` ', length),
  fences: (length) => fill('```a\n', length),
  quotes: (length) => fill('> a\n*b\n', length),
}

const timeOf = (text) => {
  let best = Number.POSITIVE_INFINITY
  for (let run = 0; run < 7; run++) {
    const start = performance.now()
    module.parseBlocks(text)
    best = Math.min(best, performance.now() - start)
  }
  return best
}

const length = 50_000
const plain = timeOf(messages['plain text'](length))
for (const [name, write] of Object.entries(messages)) {
  const once = timeOf(write(length))
  const growth = timeOf(write(4 * length)) / once
  console.log(
    `  ${name}: ${(once / plain).toFixed(1)} × plain text; four times the length takes ${growth.toFixed(1)} ×`,
  )
}
