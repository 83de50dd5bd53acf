/** Parses the worst messages that a stranger can write. The time for them may not grow much faster than their length. */
import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../prepare.mjs'

const { module } = await runnerImport(join(root, 'src/ui/messages/markup.ts'))
const {
  module: { atMost, measure },
} = await runnerImport(join(root, 'scripts/bench/shared/measure.ts'))

/** Each text is parsed again and again until that has taken this much processor time. */
const measuredMicroseconds = 200_000

const fill = (part, length) => part.repeat(Math.ceil(length / part.length)).slice(0, length)

const messages = {
  'plain text': (length) => fill('lorem ipsum dolor sit amet ', length),
  'markers without end': (length) => fill('*a ', length),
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

/**
 * The processor time for parsing a text once. It is the mean of many runs, so that other programs on the machine matter little.
 */
const timeOf = (text) => {
  let count = 0
  const start = process.cpuUsage()
  for (;;) {
    module.parseBlocks(text)
    count++
    const { user, system } = process.cpuUsage(start)
    if (user + system > measuredMicroseconds) return (user + system) / count
  }
}

const length = 4000
// the first runs are slower than all others
for (const write of Object.values(messages)) timeOf(write(length))
const times = Object.entries(messages).map(([name, write]) => {
  const once = timeOf(write(length))
  return { name, once, growth: timeOf(write(4 * length)) / once }
})
const [plain] = times
const worst = (figureOf) => {
  const [first] = times.map((time) => [figureOf(time), time.name]).sort(([a], [b]) => b - a)
  return first
}
await measure('the slowest message, against plain text', atMost(15), () => worst(({ once }) => once / plain.once))
await measure('four times its length, for the message that grows worst', atMost(6), () => worst(({ growth }) => growth))
