/** Keys that work while another program is in front. They are heard only while the page wants some, and only those. */
import { type ChildProcess, fork } from 'node:child_process'
import { Mailbox } from './mailbox'

export interface KeyPress {
  /**
   * As `KeyboardEvent.code` names it; a mouse button is "Mouse" with the number of `MouseEvent.button`. "other" is
   * one that nobody asked for, pressed while one of the others is held.
   */
  readonly key: string
  readonly pressed: boolean
}

const mostWaiting = 100
/** Where the display doesn't answer, the library either ends its process or stands still. */
const timeoutMs = 10_000

/** On Linux only X11 tells programs of keys that are meant for others. */
const canHear = () => {
  const { DISPLAY, WAYLAND_DISPLAY, XDG_SESSION_TYPE } = process.env
  return process.platform !== 'linux' || Boolean(DISPLAY && !WAYLAND_DISPLAY && XDG_SESSION_TYPE !== 'wayland')
}

export class GlobalKeys {
  readonly #presses = new Mailbox<KeyPress>(mostWaiting)
  readonly #held = new Set<string>()
  #listener: ChildProcess | undefined

  constructor(private readonly program: string) {}

  /** Hears these keys instead of those before, until the page has gone; false where this system doesn't let it. */
  async bind(keys: readonly string[], pageGone: AbortSignal) {
    this.#stop()
    if (keys.length === 0 || pageGone.aborted || !canHear()) return false
    const listener = fork(this.program, keys, { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] })
    this.#listener = listener
    const stop = () => listener.kill()
    pageGone.addEventListener('abort', stop)
    return new Promise<boolean>((resolve) => {
      const patience = setTimeout(stop, timeoutMs)
      listener.on('message', (said: KeyPress | 'listening') => {
        clearTimeout(patience)
        if (said === 'listening') resolve(true)
        else if (this.#listener === listener) this.#tell(said)
      })
      const end = () => {
        clearTimeout(patience)
        pageGone.removeEventListener('abort', stop)
        if (this.#listener === listener) this.#stop()
        resolve(false)
      }
      listener.on('error', end)
      listener.on('exit', end)
    })
  }

  presses(pageGone: AbortSignal) {
    return this.#presses.take(pageGone)
  }

  #tell(press: KeyPress) {
    if (press.pressed) this.#held.add(press.key)
    else this.#held.delete(press.key)
    this.#presses.put(press)
  }

  /** Nobody hears any more when a held key is let go, and nobody shall go on talking for it. */
  #stop() {
    this.#listener?.kill()
    this.#listener = undefined
    for (const key of this.#held) this.#tell({ key, pressed: false })
  }
}
