/** Listens to keys while another program is in front. It only runs while the page wants some keys, and reports only those. */
import { type ChildProcess, fork } from 'node:child_process'
import { Mailbox } from './mailbox'

export interface KeyPress {
  /**
   * The key's name in `KeyboardEvent.code`, or "Mouse" with the number of `MouseEvent.button`. "other" stands for any other
   * key. It is only reported while one of the wanted keys is held, because both together are another shortcut.
   */
  readonly key: string
  readonly pressed: boolean
}

const mostWaiting = 100
/** How long the listening process may take to start. It hangs if the display doesn't answer. */
const startTimeoutMs = 10_000

/** On Linux only X11 lets a program listen to the keys of other programs. */
const canListen = () => {
  const { DISPLAY, WAYLAND_DISPLAY, XDG_SESSION_TYPE } = process.env
  return process.platform !== 'linux' || Boolean(DISPLAY && !WAYLAND_DISPLAY && XDG_SESSION_TYPE !== 'wayland')
}

export class GlobalKeys {
  readonly #presses = new Mailbox<KeyPress>(mostWaiting)
  readonly #held = new Set<string>()
  #listener: ChildProcess | undefined

  constructor(private readonly listenerProgram: string) {}

  /**
   * Listens to these keys instead of the former ones, until the page closes. Resolves with false if this system doesn't allow
   * it.
   */
  async bind(keys: readonly string[], pageGone: AbortSignal) {
    this.#stop()
    if (keys.length === 0 || pageGone.aborted || !canListen()) return false
    const listener = fork(this.listenerProgram, keys, { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] })
    this.#listener = listener
    const stop = () => listener.kill()
    pageGone.addEventListener('abort', stop)
    return new Promise<boolean>((resolve) => {
      const timeout = setTimeout(stop, startTimeoutMs)
      listener.on('message', (message: KeyPress | 'listening') => {
        clearTimeout(timeout)
        if (message === 'listening') resolve(true)
        else if (this.#listener === listener) this.#report(message)
      })
      const end = () => {
        clearTimeout(timeout)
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

  #report(press: KeyPress) {
    if (press.pressed) this.#held.add(press.key)
    else this.#held.delete(press.key)
    this.#presses.put(press)
  }

  /** Reports held keys as released: their real release won't be heard, and push-to-talk would stay on. */
  #stop() {
    this.#listener?.kill()
    this.#listener = undefined
    for (const key of this.#held) this.#report({ key, pressed: false })
  }
}
