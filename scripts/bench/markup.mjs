/** Parses the worst messages that a stranger can write. The time for them may not grow much faster than their length. */
import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../prepare.mjs'

const {
  module: { parseBlocks },
} = await runnerImport(join(root, 'src/ui/messages/markup.ts'))
const {
  module: { atMost, measure },
} = await runnerImport(join(root, 'scripts/bench/shared/measure.ts'))

/** Each text is parsed again and again until that has taken this much processor time. */
const measuredMicroseconds = 200_000

/** Repeats the part up to this length. */
const fill = (part, length) => part.repeat(Math.ceil(length / part.length)).slice(0, length)

/** Each makes a message of the given length. */
const makers = {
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
    parseBlocks(text)
    count++
    const { user, system } = process.cpuUsage(start)
    if (user + system > measuredMicroseconds) return (user + system) / count
  }
}

const length = 4000
// the first runs are slower than all others
for (const make of Object.values(makers)) timeOf(make(length))
const times = Object.entries(makers).map(([name, make]) => {
  const once = timeOf(make(length))
  return { name, once, growth: timeOf(make(4 * length)) / once }
})
const [plain] = times
/** Returns the highest figure, and the name of the message that has it. */
const highest = (figureOf) => {
  const figures = times.map((time) => [figureOf(time), time.name])
  return figures.sort(([a], [b]) => b - a)[0]
}
// 12 to 17 times, depending on the processor
await measure('the slowest message, against plain text', atMost(25), () => highest(({ once }) => once / plain.once))
await measure('a message of four times the length, for the kind that slows down most', atMost(6), () =>
  highest(({ growth }) => growth),
)
