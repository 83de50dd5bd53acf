/** Runs the examples from the bots' manual exactly as they are printed. */
import { spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from './core_people'
import { endAfterTests } from './ends'

const root = join(import.meta.dirname, '..')
const manual = readFileSync(join(root, 'docs/bots.md'), 'utf8')

/** Finds the example (an indented block) that begins with this text. */
const example = (beginning: string) => {
  // A block consists of lines indented by four spaces. An empty line belongs to it only if another
  // indented line follows, so "    a", an empty line and "    b" make one example instead of two.
  const blocks = manual.match(/(?:^ {4}.*\n|^\n(?= {4}))+/gm) ?? []
  // Only the first four spaces are removed, so deeper indentation within the example is kept.
  const found = blocks.map((block) => block.replace(/^ {4}/gm, '').trim()).find((block) => block.startsWith(beginning))
  return found ?? expect.fail(`The manual has nothing that begins with ${beginning}`)
}

/**
 * The working directory is the project's root, because Node resolves the imports of `--eval` code
 * from there. Errors go to the output of the test run, while standard output is left for the
 * caller to read.
 */
const start = (command: string, args: readonly string[], environment: NodeJS.ProcessEnv) => {
  const running = spawn(command, args, {
    cwd: root,
    env: { ...process.env, ...environment },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // Ends whatever still runs after the tests, even if one fails halfway.
  endAfterTests(() => running.kill())
  return running
}

test('every command and program of the manual works when it is copied', async () => {
  const node = await TestNode.start()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna, { encrypted: false })
  const { communityId } = room
  await room.addMembers(anna, ben)

  const { url: ADDRESS } = await anna.ask(core.createWebhook, { ...room, name: 'Builds' })
  // `text` resolves when the output ends, so the message is only looked for after the command has
  // written everything.
  await text(start('bash', ['-c', example('curl "$ADDRESS"')], { ADDRESS }).stdout)
  expect(await room.texts(ben)).toEqual(['Build 7 is done'])

  const { token: TOKEN, address: API } = await anna.ask(core.createApiBot, { communityId, name: 'Helper' })
  await room.say(ben, 'Is anybody there?')
  const output = await text(start('bash', ['-c', example('curl -H')], { TOKEN, API }).stdout)
  // Ben wrote before the command ran, so his message must be among the events it fetches.
  expect(output).toMatch(/"name":"Helper".*"events":\[.*"text":"Is anybody there\?"/)
  expect((await room.texts(ben)).at(-1)).toBe('Hello!')

  const rules = example('name "Reminders"')
  const botId = await anna.ask(core.createNodeBot, { communityId, rules })
  await anna.ask(core.saveBot, { communityId, botId, rules, running: true })
  // "me" stands where the usage line shows a number, so the bot answers with that usage line.
  await room.say(ben, '/remind me')
  await expect.poll(async () => (await room.texts(ben)).at(-1)).toBe('Write it like this: /remind 30 Check the oven')

  const { credential } = await anna.ask(core.addExternalBot, { communityId, name: 'Clock' })
  // The first room is unencrypted. This one is an encrypted channel in the same community, so the
  // external bot is tested with encryption.
  const sealed = new Room(
    communityId,
    await anna.ask(core.createChannel, { communityId, name: 'sealed', encrypted: true, isPrivate: false, roleIds: [] }),
  )
  const program = ['--input-type=module', '--eval', example('import { Bot }')]
  start(process.execPath, program, { VELWYN_BOT_CREDENTIAL: credential })
  // the bot only reacts to messages that are written after it has connected
  const ask = async () => {
    // Each attempt writes the command again, since one sent too early is never answered. The
    // interval keeps the number of messages low.
    await sealed.say(ben, '/time')
    return (await sealed.lines(ben)).find(({ botKind }) => botKind === 'external')?.buttons
  }
  await expect.poll(ask, { interval: 500 }).toMatchObject([{ label: 'Again' }])
  await node.end()
})
