/** The application's message list and chat with a fake core, and the functions that measure them. */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { LineView } from '../../../src/core_bridge/core'
import { loadL, setTr } from '../../../src/l10n/locales'
import type { MessageContext } from '../../../src/ui/messages/message_context'
import { MessageList } from '../../../src/ui/messages/message_list'
import { applyPalette, darkPalette } from '../../../src/ui/palette'
import { ada, line, lines, makeChat } from '../../../tests/chat_world'
import '../../../src/ui/base.css'

const host = document.createElement('div')
host.style.cssText = 'display: flex; flex-direction: column; height: 100%'

const context: MessageContext = {
  communityId: 'engine',
  channelId: 'general',
  me: ada,
  canReact: true,
  refresh: () => {},
}

const list = (rows: readonly LineView[], key: string) => (
  <MessageList key={key} rows={rows} context={context} label="general" onLeave={() => {}} />
)

/** Resolves when the browser has drawn all changes that were made until now. */
const painted = () =>
  new Promise<void>((resolve) => {
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => resolve()
      port2.postMessage(0)
    })
  })

const timed = async (change: () => void) => {
  await painted()
  const start = performance.now()
  change()
  await painted()
  return performance.now() - start
}

const scroller = () => host.querySelector('[data-key="chat-list"]') ?? host

const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1] ?? 0

const all = lines(100_000)

/** Times switching to a long channel, and for comparison drawing the same visible rows as plain HTML. */
const switchChannels = async (loaded: number) => {
  const long = all.slice(-loaded)
  const short = lines(50)
  const root = createRoot(host)
  const switched: number[] = []
  const plain: number[] = []
  for (let i = 0; i < 25; i++) {
    await timed(() => flushSync(() => root.render(list(short, `short${i}`))))
    switched.push(await timed(() => flushSync(() => root.render(list(long, `long${i}`)))))
    const { top, bottom } = scroller().getBoundingClientRect()
    const html = [...scroller().querySelectorAll('[data-message]')]
      .filter((row) => row.getBoundingClientRect().bottom > top && row.getBoundingClientRect().top < bottom)
      .map((row) => row.outerHTML)
      .join('')
    const page = document.createElement('div')
    page.className = scroller().className
    host.before(page)
    plain.push(
      await timed(() => {
        page.innerHTML = html
      }),
    )
    page.remove()
  }
  root.unmount()
  return { switched: median(switched), plain: median(plain) }
}

/** Calls `act` in each frame, and returns the share of frames that came late. */
const lateWhile = async (act: () => void, isOver: (frames: number) => boolean) => {
  let late = 0
  let frames = 0
  let last = await new Promise(requestAnimationFrame)
  while (!isOver(frames)) {
    act()
    const now = await new Promise(requestAnimationFrame)
    if (now - last > 25) late++ // at 60 frames a second, the next one is due after 17 ms
    last = now
    frames++
  }
  return late / frames
}

/** Returns the share of frames that come late while a channel is scrolled as with a mouse wheel, and while it stands still. */
const scroll = async () => {
  const root = createRoot(host)
  root.render(list(lines(5000), 'scrolled'))
  await new Promise((resolve) => setTimeout(resolve, 1000))
  const still = await lateWhile(
    () => {},
    (frames) => frames === 300,
  )
  const scrolled = await lateWhile(
    () => {
      scroller().scrollTop -= 120
    },
    (frames) => scroller().scrollTop === 0 || frames === 1200,
  )
  root.unmount()
  return { scrolled, still }
}

const usedMemory = async () => {
  for (let i = 0; i < 5; i++) {
    gc?.()
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  return performance.memory.usedJSHeapSize
}

/** The used memory before and after `count` messages arrive in an open chat, some at a time. */
const arrive = async (count: number) => {
  const atOnce = 20
  let shown = lines(100)
  const firstNewMinute = 400
  const { view, home, fake } = makeChat([], { linesUpdate: () => ({ token: '', lines: shown }) })
  const root = createRoot(host)
  root.render(view)
  await new Promise((resolve) => setTimeout(resolve, 500))
  const addLines = async (from: number, to: number) => {
    for (let i = from; i < to; i += atOnce) {
      const arrived = Array.from({ length: atOnce }, (_, k) => line(`n${i + k}`, firstNewMinute + i + k))
      shown = [...shown.slice(atOnce), ...arrived]
      await home.data.reload()
      await painted()
      fake.calls.length = 0 // the fake core notes all calls, which would count as used memory
    }
  }
  await addLines(0, 4000) // fills the caches, which keep their size from then on
  const before = await usedMemory()
  await addLines(4000, 4000 + count)
  return { before, after: await usedMemory() }
}

declare global {
  /** The functions that measure the chat. */
  var chat: { switchChannels: typeof switchChannels; scroll: typeof scroll; arrive: typeof arrive }
  interface Performance {
    readonly memory: { readonly usedJSHeapSize: number }
  }
}

applyPalette(darkPalette)
setTr(await loadL('en'))
document.getElementById('root')?.append(host)
globalThis.chat = { switchChannels, scroll, arrive }
