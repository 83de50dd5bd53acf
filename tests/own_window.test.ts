/** Tests the program in the window that it opens itself: while the window is hidden, and when it is closed. */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { findBrowser } from '../host/browser'
import { canRun, openDisplay } from './machine'
import { TestPeople, withCoreAccess } from './people'

/**
 * These live outside the test so that `afterAll` can end them even if it fails. They stay unset
 * when the machine lacks the tools.
 */
let people: TestPeople
let display: Awaited<ReturnType<typeof openDisplay>>
let program: ChildProcess | undefined

/** Controls a page with the DevTools protocol. The usual test driver would keep a hidden page awake. */
class DevTools {
  #lastId = 0

  private constructor(
    private readonly socket: WebSocket,
    private readonly listPages: () => Promise<readonly { readonly url: string; readonly type: string }[]>,
  ) {}

  static async open(profile: string) {
    // With port 0 the browser picks a free port and writes it to the first line of this file.
    // Until the file exists, reading throws and the poll tries again.
    const port = () => {
      try {
        return readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n')[0]
      } catch {
        return undefined
      }
    }
    await expect.poll(port).toBeDefined()
    const listPages = async () => (await fetch(`http://127.0.0.1:${port()}/json`)).json()
    // The prefix skips the browser's own pages, whose addresses have other schemes.
    const pageAddress = async () =>
      (await listPages()).find(({ url }: { url: string }) => url.startsWith('http:'))?.webSocketDebuggerUrl
    await expect.poll(pageAddress).toBeDefined()
    const socket = new WebSocket(await pageAddress())
    await once(socket, 'open')
    return new DevTools(socket, listPages)
  }

  async countWindows() {
    return (await this.listPages()).filter(({ type }) => type === 'page').length
  }

  /** Evaluates an expression in the page, which treats it as an action by the user. */
  async evaluate(expression: string) {
    // With `awaitPromise`, the answer comes only when a promise in the expression has settled.
    // `returnByValue` delivers the value itself instead of a reference to an object in the page.
    const params = { expression, awaitPromise: true, returnByValue: true, userGesture: true }
    const { result } = await this.#send('Runtime.evaluate', params)
    // The outer `result` belongs to the protocol's answer, the inner one describes the evaluated
    // value.
    return result.result.value
  }

  async click(key: string) {
    const element = `document.querySelector('[data-key="${key}"]')`
    await expect.poll(() => this.evaluate(`${element} !== null`)).toBe(true)
    await this.evaluate(`${element}.click()`)
  }

  close() {
    return this.#send('Page.close')
  }

  /**
   * Numbers each request and skips events and other answers until one with the same number
   * arrives. The listener is added in the same turn as the sending, so the answer can't come
   * before it.
   */
  async #send(method: string, params = {}) {
    const id = ++this.#lastId
    this.socket.send(JSON.stringify({ id, method, params }))
    for (;;) {
      const [message] = await once(this.socket, 'message')
      const answer = JSON.parse(String(message))
      if (answer.id === id) return answer
    }
  }
}

/** Starts the program with a data folder that has an account. Its window can be controlled with the returned tools. */
const openWindow = async (folder: string) => {
  const browser = join(folder, 'browser.sh')
  // The program gets this script as its browser. It adds the debugging port and passes on all
  // other switches. `exec` replaces the shell, so the process that the program started becomes the
  // browser itself.
  writeFileSync(browser, `#!/bin/sh\nexec "${findBrowser()}" --remote-debugging-port=0 "$@"\n`)
  chmodSync(browser, 0o755)
  // The data folder is Ada's, and the node folder is the one Ben's program uses, so both reach the
  // same node. "calls" gives the page `velwyn.core`, which the test needs to go live.
  program = spawn(process.execPath, [join(import.meta.dirname, '../dist/host/main.js')], {
    env: {
      ...process.env,
      DISPLAY: display.display,
      WAYLAND_DISPLAY: '',
      DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere',
      CHROME_PATH: browser,
      VELWYN_DATA_DIR: folder,
      VELWYN_NODE_DIR: people.nodeFolder,
      VELWYN_LOG: 'calls',
    },
    stdio: 'ignore',
  })
  return DevTools.open(join(folder, 'browser'))
}

/** Minimises all windows by setting their state, since the virtual display has no window manager. */
const minimise = () => {
  const options = { env: { ...process.env, DISPLAY: display.display }, encoding: 'utf8' } as const
  // Prints one window id per line. The name pattern matches any window whose title isn't empty.
  const windows = execFileSync('xdotool', ['search', '--onlyvisible', '--name', '.'], options)
  for (const id of windows.trim().split('\n')) {
    const hidden = ['-f', '_NET_WM_STATE', '32a', '-set', '_NET_WM_STATE', '_NET_WM_STATE_HIDDEN']
    execFileSync('xprop', ['-id', id, ...hidden], options)
  }
}

const isPossible = canRun('Xvfb', 'xdotool', 'xprop')

beforeAll(async () => {
  // Without the tools the test is skipped too, so no browser or display is started for nothing.
  if (!isPossible) return
  people = await TestPeople.start()
  display = await openDisplay()
})

afterAll(() => {
  program?.kill()
  display?.close()
})

test.runIf(isPossible)(
  'a stream continues while the window is minimised; closing the window closes the studio too',
  async () => {
    const [ada, ben] = [people.person('Ada', withCoreAccess), people.person('Ben', withCoreAccess)]
    await Promise.all([ada.open(), ben.open()])
    await Promise.all([ada.createAccount(), ben.createAccount()])
    await ben.join(await ada.createCommunity('Engine'))
    const channelId = await ada.createVoiceChannel()
    // Ends Ada's first program, because the next one opens the same data folder.
    await ada.close()
    const page = await openWindow(ada.folder)
    await ben.key(`join-voice-${channelId}`).click()
    await page.click(`join-voice-${channelId}`)
    await page.click('phone-share-button')
    await page.click('share-studio')
    // The two pages are the main window and the studio.
    await expect.poll(() => page.countWindows()).toBe(2)
    const choice = { sourceId: 'test:1', fps: 15, height: 720, audio: 'off', encoder: '' }
    await page.evaluate(`velwyn.core.streamGoLive(${JSON.stringify(choice)})`)

    await ben.page.getByText('LIVE').first().click()
    // Counts on Ben's side, so a growing number shows that pictures really arrive. Without a
    // stream it is 0.
    const pictures = () =>
      ben.page.evaluate(async () => (await velwyn.core.streamStatus()).streams[0]?.pictureCount ?? 0)
    await expect.poll(pictures).toBeGreaterThan(0)
    minimise()
    await expect.poll(() => page.evaluate('document.visibilityState')).toBe('hidden')
    const before = await pictures()
    // At 15 pictures a second, 30 more take about two seconds. If 12 had arrived before, the count
    // must reach 43, which a few pictures still on their way wouldn't achieve.
    await expect.poll(pictures).toBeGreaterThan(before + 30)

    // the program ends with the browser, which would continue if any window was left
    await page.close()
    // The exit code stays null while the program runs, so the poll waits for a regular end.
    await expect.poll(() => program?.exitCode).toBe(0)
  },
)
