/**
 * People for tests of the whole program. Each has a data folder, a host program and a window in a headless browser. All share
 * one home node, which only this test uses.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { findBrowser, windowSwitches } from '../host/browser'
import { servingProcess } from '../host/system/data_directory'
import type * as core from '../src/core_bridge/core'
import { endAfterTests } from './ends'

/** With this environment, tests can call the core of a person's page as `velwyn.core`. */
export const withCoreAccess = { VELWYN_LOG: 'calls' }

declare global {
  const velwyn: { readonly core: typeof core }
}

/** Long, because the machine may be busy. */
const timeoutMs = 60_000

const program = join(import.meta.dirname, '../dist/host/main.js')

export interface WindowOptions {
  readonly width?: number
  readonly height?: number
  readonly theme?: 'dark' | 'light'
  /** English by default. With "system", the program asks for the language and proposes the browser's, which is German here. */
  readonly language?: string
}

/**
 * What Chromium logs although the page has no fault: that it can't reach a node that is stopped, and sometimes, when a stream
 * ends, frames that it held itself.
 */
const harmlessError = /^WebSocket connection to .* failed: .*REFUSED|^A VideoFrame was garbage collected/

/** Keeps the program from opening windows on the developer's desktop and from using their keychain. */
const withoutDesktop = { DISPLAY: '', WAYLAND_DISPLAY: '', DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' }

/** Starts the program and returns the address of its page. */
const start = (environment: Record<string, string>) =>
  new Promise<{ host: ChildProcess; address: string }>((resolve, reject) => {
    const host = spawn(process.execPath, [program], {
      env: { ...process.env, ...withoutDesktop, ...environment },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    let output = ''
    const readOutput = (chunk: Buffer) => {
      output += chunk
      const address = /http:\S+/.exec(output)?.[0]
      if (address && output.includes('Velwyn is at')) resolve({ host, address })
    }
    host.stdout.on('data', readOutput)
    host.stderr.on('data', readOutput)
    host.on('exit', (code) => reject(new Error(`the program ended with ${code}: ${output}`)))
  })

export class WindowPerson {
  #host: ChildProcess | undefined
  #context: BrowserContext | undefined
  page!: Page
  /** The address that the program prints. It sets a cookie and leads to the page's own address, which needs that cookie. */
  address = ''
  /** Errors that the page has logged. Tests expect none. */
  readonly faults: string[] = []

  constructor(
    readonly name: string,
    readonly folder: string,
    private readonly environment: Record<string, string>,
    private readonly browser: Browser,
  ) {}

  /** Starts the program and opens its page. `runFirst` runs in the page before its own code. */
  async open({ width = 1280, height = 800, theme = 'dark', language = 'en' }: WindowOptions = {}, runFirst = () => {}) {
    const { host, address } = await start({
      ...this.environment,
      VELWYN_DATA_DIR: this.folder,
      VELWYN_THEME: theme,
      ...(language === 'system' ? {} : { VELWYN_LANGUAGE: language }),
    })
    this.#host = host
    this.address = address
    this.#context = await this.browser.newContext({ viewport: { width, height }, locale: 'de-DE' })
    this.#context.setDefaultTimeout(timeoutMs)
    this.page = await this.#context.newPage()
    this.page.on('pageerror', (error) => this.faults.push(String(error)))
    this.page.on('console', (message) => {
      if (message.type() === 'error' && !harmlessError.test(message.text())) this.faults.push(message.text())
    })
    await this.page.addInitScript(runFirst)
    await this.page.goto(address)
  }

  /** An element by its `data-key`. */
  key(key: string) {
    return this.page.locator(`[data-key="${key}"]`)
  }

  field(key: string) {
    return this.key(key).locator('input, textarea:not([aria-hidden])').first()
  }

  /** A message in the open chat. */
  message(text: string) {
    return this.key('chat-list').first().locator('article', { hasText: text })
  }

  /** A channel in the channel list. */
  channel(name: string) {
    return this.page.getByRole('treeitem', { name })
  }

  /** Opens the menu of a member in the member panel. Their row also has a button for it, so the first match is taken. */
  openMenuOf(name: string) {
    return this.key('member-panel').getByRole('button', { name }).first().click({ button: 'right' })
  }

  /** Opens a file dialog with `openDialog`, and chooses a file there. */
  async chooseFile(openDialog: () => Promise<void>, name: string, content: Uint8Array) {
    const [chooser] = await Promise.all([this.page.waitForEvent('filechooser'), openDialog()])
    await chooser.setFiles({ name, mimeType: '', buffer: Buffer.from(content) })
  }

  /** Creates an account as a new user does, and confirms the recovery words. Returns them. */
  async createAccount() {
    await this.field('display-name').fill(this.name)
    await this.key('onboarding-go').click()
    await this.key('recovery-word-list').waitFor()
    const words = await this.key('recovery-word-list').locator('li > :last-child').allTextContents()
    await this.key('recovery-written-down').click()
    await this.key('recovery-check-start').click()
    await this.key('recovery-confirm').waitFor()
    for (const [i, word] of words.entries()) {
      const answer = this.field(`recovery-answer-${i + 1}`)
      if (await answer.count()) await answer.fill(word)
    }
    await this.key('recovery-confirm').click()
    await this.key('home').waitFor()
    return words
  }

  /** Creates the person's first community and returns an invite link. */
  async createCommunity(name: string) {
    await this.key('welcome-new').click()
    await this.field('community-name').fill(name)
    await this.key('community-create').click()
    await this.key('community-invite').click()
    await this.key('invite-link-create').click()
    const link = (await this.key('invite-link').textContent()) ?? ''
    await this.page.getByRole('button', { name: 'Cancel' }).click()
    return link
  }

  /** Creates a voice channel in the person's only community. They have to be started with `withCoreAccess`. */
  createVoiceChannel() {
    return this.page.evaluate(async () => {
      const { communities = [] } = await velwyn.core.communitiesUpdate({ token: '' })
      const communityId = communities[0]?.communityId ?? ''
      return velwyn.core.createVoiceChannel({ communityId, name: 'Lounge', isPrivate: false, roleIds: [] })
    })
  }

  /** Joins a community with an invite link. On narrow screens the button is in a drawer. */
  async join(link: string) {
    const isNarrow = (this.page.viewportSize()?.width ?? 0) < 720
    if (isNarrow) await this.key('fold-channels').click()
    await this.key('add-community').click()
    await this.key('join').click()
    await this.field('join-address').fill(link)
    await this.page.keyboard.press('Enter')
    await this.key('composer').waitFor()
  }

  /** Starts a conversation with a member of the same community, who accepts it. */
  async talkWith(other: WindowPerson) {
    await this.key('member-panel').getByText(other.name, { exact: true }).click()
    await this.key('profile-message').click()
    await this.page.getByText(`Waiting for ${other.name} to accept`).waitFor()
    await other.key('invites').click()
    await other.page.getByRole('button', { name: 'Accept' }).click()
    await other.page.getByRole('heading', { name: this.name }).waitFor()
  }

  /** Starts a game in the open call or voice channel. */
  async startGame(name: string) {
    await this.key('call-more').click()
    await this.key('games-button').click()
    await this.field('picker-search').fill(name)
    await this.page.keyboard.press('Enter')
    await this.key('picker-start').click()
    await this.key('table-header').waitFor()
  }

  /** Kills the host program. The window stays open, like a browser tab. */
  killProgram() {
    this.#host?.kill('SIGKILL')
    this.#host = undefined
  }

  /** Closes the window and ends the program. */
  async close() {
    await this.#context?.close()
    const host = this.#host
    if (!host || host.exitCode !== null) return
    await new Promise((resolve) => {
      host.on('exit', resolve)
      host.kill()
    })
  }
}

/** The browser, the home node's folder, and everybody who was created with `person`. */
export class TestPeople {
  readonly #folder = mkdtempSync(join(tmpdir(), 'velwyn-'))
  readonly #people: WindowPerson[] = []

  private constructor(readonly browser: Browser) {
    endAfterTests(() => this.end())
  }

  /** Starts the browser. */
  static async start(...browserSwitches: readonly string[]) {
    const args = [...windowSwitches, ...browserSwitches]
    return new TestPeople(await chromium.launch({ executablePath: findBrowser(), args }))
  }

  get nodeFolder() {
    return join(this.#folder, 'node')
  }

  /** A person whose program isn't started yet: that takes `open`. */
  person(name: string, environment: Record<string, string> = {}) {
    const person = new WindowPerson(
      name,
      join(this.#folder, name),
      { VELWYN_NODE_DIR: this.nodeFolder, ...environment },
      this.browser,
    )
    this.#people.push(person)
    return person
  }

  async end() {
    await Promise.all(this.#people.map((person) => person.close()))
    await this.browser.close()
    this.stopNode()
    rmSync(this.#folder, { recursive: true, force: true })
  }

  stopNode(signal: NodeJS.Signals = 'SIGTERM') {
    const node = servingProcess(this.nodeFolder)
    if (node) process.kill(node.pid, signal)
  }
}
