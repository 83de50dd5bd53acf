/*
 * Checks how the program starts, stops and starts again, and what it leaves on the disk. Some
 * tests use it through a person's window; others run the built program with `startAndEnd` and
 * compare its exit code and output. The people and their node are shared by the whole file, while
 * each test uses its own people or folder, so that one test's data doesn't get into another.
 * Several tests prepare a folder with damaged or leftover files before the start, because the
 * program has to cope with what it finds there.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { findBrowser, windowSwitches } from '../host/browser'
import { TestPeople } from './people'

const people = await TestPeople.start()

test('an account outlives restarts, a lost key and a lost device', async () => {
  const ada = people.person('Ada')
  await ada.open()
  const words = await ada.createAccount()
  expect(words).toHaveLength(12)
  await ada.close()

  await ada.open()
  await ada.key('home').waitFor()
  await ada.close()

  // the account opens even if its node is offline
  people.stopNode()
  // Deleted while the program is closed, so the next start finds an account without its key and
  // has to ask for the words.
  rmSync(join(ada.folder, 'device.key'))
  await ada.open()
  // Entered in capitals, to check that the case of the words doesn't matter.
  await ada.field('recovery-words').fill(words.join(' ').toUpperCase())
  await ada.key('locked-unlock').click()
  await ada.key('home').waitFor()

  const laptop = people.person('Laptop')
  await laptop.open()
  await laptop.key('onboarding-switch').click()
  await laptop.key('with-words').click()
  // One word is left out on purpose: the message has to count the 11 given words, and the form
  // must stay usable for the full 12.
  await laptop.field('recovery-words').fill(words.slice(0, 11).join(' '))
  await laptop.key('onboarding-go').click()
  await laptop.page.getByText('Enter all 12 recovery words (11 given)').waitFor()
  await laptop.field('recovery-words').fill(words.join(' '))
  await laptop.key('onboarding-go').click()
  await laptop.key('home').waitFor()
  expect([...ada.faults, ...laptop.faults]).toEqual([])
})

test('the first start asks for the language, shows each choice at once and uses the last one from then on', async () => {
  const grete = people.person('Grete')
  await grete.open({ language: 'system' })
  await grete.page.getByText('Wähle deine Sprache').waitFor()
  await grete.page.getByRole('textbox').fill('fran')
  await grete.key('language-fr').click()
  // The button changes its text before it is pressed, so the choice takes effect at once.
  await grete.key('language-continue').getByText('Continuer').waitFor()
  await grete.page.getByRole('textbox').fill('ital')
  await grete.key('language-it').waitFor()
  // Pressing "Continue" directly after a language keeps that language, even if its texts aren't loaded yet.
  await grete.page.evaluate(() => {
    // Both clicks happen within one call in the page, so no text can finish loading between them.
    // Two separate clicks from the test would leave time for that.
    for (const pressed of ['[data-key=language-it] input', '[data-key=language-continue]'])
      document.querySelector<HTMLElement>(pressed)?.click()
  })
  await grete.key('onboarding-go').getByText('Crea').waitFor()
  await grete.close()
  await grete.open({ language: 'system' })
  // The window goes straight to the form in Italian, though it is again opened with `system`: the
  // stored choice wins.
  await grete.key('onboarding-go').getByText('Crea').waitFor()
  expect(grete.faults).toEqual([])
})

/** Starts the program and waits until it ends. Returns its exit code and output. */
const startAndEnd = (environment: Record<string, string>, ...links: readonly string[]) =>
  new Promise<{ code: number | null; output: string }>((resolve) => {
    // Runs the built program from `dist`, so a build has to exist. The given `environment` is
    // applied last and can replace the other variables.
    const program = spawn(process.execPath, [join(import.meta.dirname, '../dist/host/main.js'), ...links], {
      env: { ...process.env, DISPLAY: '', WAYLAND_DISPLAY: '', VELWYN_NODE_DIR: people.nodeFolder, ...environment },
    })
    let output = ''
    program.stdout.on('data', (chunk) => (output += chunk))
    program.stderr.on('data', (chunk) => (output += chunk))
    // `code` is null if a signal ended the program. The output is trimmed so that tests can
    // compare whole sentences without the line break at the end.
    program.on('exit', (code) => resolve({ code, output: output.trim() }))
  })

test('if the program can’t start, it prints the reason in one sentence', async () => {
  const folder = join(people.nodeFolder, '../blocked')
  mkdirSync(folder, { recursive: true })
  // A folder can't be created below an ordinary file, whatever rights the user has, so `file/data`
  // fails on each machine.
  const file = join(folder, 'file')
  writeFileSync(file, '')
  // With port 0 the system picks a free port, which this server then holds until the end of the
  // test.
  const otherProgram = createServer().listen(0, '127.0.0.1')
  await new Promise((resolve) => otherProgram.once('listening', resolve))
  const { port } = otherProgram.address() as { port: number }

  const unwritable = await startAndEnd({ VELWYN_DATA_DIR: join(file, 'data') })
  expect(unwritable).toEqual({
    code: 1,
    output: expect.stringMatching(/^Velwyn can't write to its data folder .+VELWYN_DATA_DIR\.$/),
  })
  const busy = await startAndEnd({ VELWYN_DATA_DIR: folder, VELWYN_PORT: String(port) })
  expect(busy).toEqual({
    code: 1,
    output: `Port ${port} is in use by another program. Choose another one with VELWYN_PORT.`,
  })
  // SQLite keeps recent changes in these side files. They are removed so that nothing from an
  // earlier start is combined with the damaged file.
  for (const name of ['store.db-wal', 'store.db-shm']) rmSync(join(folder, name), { force: true })
  // The text has 54 characters, so the file gets 1080 bytes. That is more than the 100 bytes of a
  // SQLite header, so the file is judged by its content and not taken for an empty or cut-off one.
  writeFileSync(join(folder, 'store.db'), 'this is no database, and long enough to be read as one'.repeat(20))
  const damaged = await startAndEnd({ VELWYN_DATA_DIR: folder })
  expect(damaged).toEqual({ code: 1, output: expect.stringContaining("can't be opened") })
  otherProgram.close()
})

test('a second start with the same data names the address of the first; a crash or damaged settings don’t prevent a start', async () => {
  const bob = people.person('Bob')
  // The folder exists before the start and is open to others, so the program must tighten the
  // rights itself.
  mkdirSync(bob.folder, { mode: 0o755 })
  writeFileSync(join(bob.folder, 'appearance.json'), '{"theme":"lig', { mode: 0o600 })
  // the crashed program's process id and port now belong to others
  const fake = createServer().listen(0, '127.0.0.1')
  await once(fake, 'listening')
  const { port } = fake.address() as AddressInfo
  // The test's own process id is certainly in use, and the port accepts connections. Neither a
  // living process nor an open port is therefore proof that Velwyn is running.
  const crashed = { pid: process.pid, address: `http://127.0.0.1:${port}/`, port }
  writeFileSync(join(bob.folder, 'serving.json'), JSON.stringify(crashed))
  await bob.open()
  fake.close()
  await bob.field('display-name').waitFor()
  const second = await startAndEnd({ VELWYN_DATA_DIR: bob.folder })
  expect(second).toEqual({ code: 0, output: `Velwyn is already running with this data folder: ${bob.address}` })
  // The mask 0o077 covers the rights of the group and of others: a file with 0o644 leaves 0o044
  // and is listed, one with 0o600 leaves 0 and is not.
  const readableByOthers = [bob.folder, people.nodeFolder].flatMap((folder) =>
    readdirSync(folder).filter((name) => statSync(join(folder, name)).mode & 0o077),
  )
  expect(readableByOthers).toEqual([])
  expect(bob.faults).toEqual([])
})

test('typed text is in no file of the browser', async () => {
  const ivy = people.person('Ivy')
  await ivy.open()
  const profile = join(ivy.folder, 'browser')
  // A persistent profile is needed because the test reads the browser's files from the disk
  // afterwards.
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findBrowser(),
    headless: false,
    args: ['--headless=new', '--no-sandbox', ...windowSwitches],
  })
  const page = await context.newPage()
  await page.goto(ivy.address)
  await page.locator('[data-key="display-name"] input').fill('Quittengelee')
  // for comparison: another text field, which the browser does store
  await page.evaluate(() => {
    const other = document.body.appendChild(document.createElement('textarea'))
    other.value = 'Gartenzwerg'
    other.dispatchEvent(new Event('input', { bubbles: true }))
  })
  // Read as latin1, each byte becomes one character, so text stored with two bytes per letter has
  // a zero after each plain letter. Without the zeros, both ways of storing a word can be found by
  // the same search.
  const savedSession = () =>
    readdirSync(join(profile, 'Default/Sessions'))
      .map((name) => readFileSync(join(profile, 'Default/Sessions', name), 'latin1'))
      .join()
      .replaceAll('\0', '')
  // The comparison word was entered last. Once it is on the disk, the browser has saved the
  // session, and the absence of the first word means something.
  await expect.poll(savedSession).toContain('Gartenzwerg')
  expect(savedSession()).not.toContain('Quittengelee')
  await context.close()
})

test('a link opened with Velwyn is shown by the running program, once there is an account', async () => {
  const lin = people.person('Lin')
  // Each call starts the program once more with Lin's data folder. It ends with code 0 and no
  // output, while the running program shows the dialog.
  const open = (code: string) =>
    startAndEnd({ VELWYN_DATA_DIR: lin.folder }, `velwyn://web-login?site=https://velwyn.example&code=${code}`)
  await lin.open()
  // nobody is signed in yet, so the link has to wait
  expect(await open('ABCD-1234')).toEqual({ code: 0, output: '' })
  await lin.createAccount()
  const dialog = lin.page.getByRole('dialog', { name: 'Sign in to a Velwyn website' })
  await dialog.waitFor()
  await lin.key('dialog-cancel').click()
  await dialog.waitFor({ state: 'hidden' })
  // With an account present, a second link opens the dialog again without any further step.
  expect(await open('EFGH-5678')).toEqual({ code: 0, output: '' })
  await dialog.waitFor()
  expect(lin.faults).toEqual([])
})

test('only the tab opened last shows Velwyn; the other one can take over again', async () => {
  const eve = people.person('Eve')
  await eve.open()
  // The new tab shares the browser context with the first, so both belong to the same browser
  // session.
  const tab = await eve.page.context().newPage()
  await tab.goto(eve.page.url())
  // The first tab lost its place when the second one opened. Taking over turns this around, and
  // now the second tab offers the key.
  await eve.key('open-here').click()
  await eve.field('display-name').waitFor()
  await tab.locator('[data-key="open-here"]').waitFor()
  expect(eve.faults).toEqual([])
})
