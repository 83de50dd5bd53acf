/** Keys and mouse buttons for talking and muting. */
import type { VoiceKeyView, VoiceSettingsView } from '../../../src/core_bridge/core'
import { hearGlobalKeys } from '../../../src/platform/global_keys'
import { inEachWindow } from '../../../src/platform/own_windows'
import { Owner } from '../../../src/platform/owner'
import { part } from '../../../src/platform/part'
import type { Session } from '../../page/session'

/** Nobody waits for a key forever. */
const captureMs = 30_000
const mainButton = 0

const modifiers: Readonly<Record<string, string>> = { Control: 'Ctrl', Meta: 'Super' }

/** In the words that the application translates: "Left Ctrl", "Numpad 5", "Caps Lock". */
const nameOf = ({ code, key }: KeyboardEvent) => {
  const [, modifier = '', side] = /^(Shift|Control|Alt|Meta)(Left|Right)$/.exec(code) ?? []
  if (side) return `${side} ${modifiers[modifier] ?? modifier}`
  // a letter as it is on this keyboard
  const isLetter = key.trim().length === 1 && !code.startsWith('Numpad')
  return isLetter ? key.toUpperCase() : code.replace(/([a-z])([A-Z0-9])/g, '$1 $2')
}

const ofKey = (event: KeyboardEvent): VoiceKeyView => ({ key: event.code, label: nameOf(event) })

const ofButton = ({ button }: MouseEvent): VoiceKeyView => ({
  key: `Mouse${button}`,
  label: button === 1 ? 'Middle mouse button' : `Mouse button ${button + 1}`,
})

/** The next key or button that the person presses; nothing when they press Escape, click or close a window instead. */
export const captureKey = () =>
  new Promise<VoiceKeyView | undefined>((resolve) => {
    const listening = new AbortController()
    const end = (key: VoiceKeyView | undefined) => {
      listening.abort()
      clearTimeout(patience)
      resolve(key)
    }
    const patience = setTimeout(end, captureMs, undefined)
    const options = { capture: true, signal: listening.signal }
    const take = (event: Event, key: VoiceKeyView | undefined) => {
      event.preventDefault()
      event.stopPropagation()
      end(key)
    }
    const takeKey = (event: KeyboardEvent) => take(event, event.key === 'Escape' ? undefined : ofKey(event))
    const takeButton = (event: MouseEvent) => {
      if (event.button === mainButton) end(undefined)
      else take(event, ofButton(event))
    }
    const unfollow = inEachWindow((target) => {
      target.addEventListener('keydown', takeKey, options)
      target.addEventListener('mousedown', takeButton, options)
      target.addEventListener('pagehide', () => end(undefined), options)
    })
    listening.signal.addEventListener('abort', unfollow)
  })

type OnPress = (key: string, pressed: boolean) => void

const hearInFront = (onPress: OnPress, keys: readonly string[]) => {
  const owner = new Owner()
  const listenIn = (target: Window) => {
    owner.listen(target, 'keydown', (event) => {
      if (!event.repeat) onPress(event.code, true)
    })
    owner.listen(target, 'keyup', (event) => onPress(event.code, false))
    owner.listen(target, 'mousedown', (event) => onPress(ofButton(event).key, true))
    owner.listen(target, 'mouseup', (event) => onPress(ofButton(event).key, false))
    // nobody hears a key that is let go in another window
    owner.listen(target, 'blur', () => {
      for (const key of keys) onPress(key, false)
    })
  }
  owner.own(inEachWindow(listenIn))
  return () => owner.dispose()
}

/** What the keys act on. */
interface Controlled {
  muted: boolean
  deafened: boolean
  pressed: boolean
}

/** Keys for something else that people do in a call. */
export interface MoreKeys {
  readonly keys: readonly string[]
  press(key: string): void
}

/** The keys that somebody bound, while they are in voice. */
export class VoiceKeys {
  #end = () => {}

  constructor(private readonly voice: Controlled) {}

  /** Hears the keys that are bound now: everywhere, or in front where the system allows no more. */
  async hear({ pushToTalk, pttKey, muteKey, deafenKey }: VoiceSettingsView, more?: MoreKeys) {
    this.stop()
    const keys = [pushToTalk ? pttKey : '', muteKey, deafenKey, ...(more?.keys ?? [])].filter(Boolean)
    if (typeof window === 'undefined' || keys.length === 0) return
    const { voice } = this
    const onPress = (key: string, pressed: boolean) => {
      if (pushToTalk && key === pttKey) voice.pressed = pressed
      if (pressed && key === muteKey) voice.muted = !voice.muted
      if (pressed && key === deafenKey) voice.deafened = !voice.deafened
      if (pressed && more?.keys.includes(key)) more.press(key)
    }
    const endInFront = hearInFront(onPress, keys)
    const everywhere = hearGlobalKeys(keys, onPress)
    this.#end = () => {
      endInFront()
      everywhere.end()
    }
    if (await everywhere.heard) endInFront()
  }

  stop() {
    this.#end()
    this.#end = () => {}
  }
}

/** Whether keys can be heard while another program is in front; tried once, with one that hardly anybody has. */
export const keysWorkEverywhere = part(async (_session: Session) => {
  const { heard, end } = hearGlobalKeys(['F24'], () => {})
  const works = await heard
  end()
  return works
})
