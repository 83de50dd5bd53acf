/** Keys and mouse buttons for talking and muting. */
import type { VoiceKeyView, VoiceSettingsView } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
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

/** A combination names its keys as they are held down, the last one last. */
const together = (keys: readonly VoiceKeyView[]): VoiceKeyView => ({
  key: keys.map(({ key }) => key).join('+'),
  label: keys.map(({ label }) => label).join(' + '),
})

const keysOf = (bound: string) => bound.split('+')

const isModifier = ({ code }: KeyboardEvent) => /^(Shift|Control|Alt|Meta)(Left|Right)$/.test(code)

/**
 * The next key, combination or button that the person presses; nothing when they press Escape, click or close a window
 * instead.
 */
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
    const held = new Map<string, VoiceKeyView>()
    const keep = (event: Event) => {
      event.preventDefault()
      event.stopPropagation()
    }
    const takeKey = (event: KeyboardEvent) => {
      keep(event)
      if (event.key === 'Escape') end(undefined)
      else if (isModifier(event)) held.set(event.code, ofKey(event))
      else end(together([...held.values(), ofKey(event)]))
    }
    // a modifier is meant by itself only when nothing else was pressed with it
    const letGo = (event: KeyboardEvent) => {
      keep(event)
      if (held.has(event.code)) end(together([...held.values()]))
    }
    const takeButton = (event: MouseEvent) => {
      if (event.button === mainButton) return end(undefined)
      keep(event)
      end(together([...held.values(), ofButton(event)]))
    }
    const unfollow = inEachWindow((target) => {
      target.addEventListener('keydown', takeKey, options)
      target.addEventListener('keyup', letGo, options)
      target.addEventListener('mousedown', takeButton, options)
      target.addEventListener('pagehide', () => end(undefined), options)
    })
    listening.signal.addEventListener('abort', unfollow)
  })

const keyHasUse = 'That key does something else already. Choose another one.'

const ownUses = ['pttKey', 'muteKey', 'deafenKey'] as const

/** Refuses a key that was just chosen and does something else already. */
export const demandOneUse = (
  settings: VoiceSettingsView,
  before: VoiceSettingsView,
  /** Those of other features. */
  taken: readonly string[],
) => {
  const chosen = ownUses.find((use) => settings[use] !== '' && settings[use] !== before[use])
  if (!chosen) return
  const key = settings[chosen]
  const other = ownUses.find((use) => use !== chosen && settings[use] === key)
  if (chosen !== 'pttKey' && other === 'pttKey') {
    throw new CoreError('That key is already your push-to-talk key. Choose another one.')
  }
  if (chosen !== 'pttKey' && other) throw new CoreError('Toggle mute and toggle deafen need different keys.')
  if (other || taken.includes(key)) throw new CoreError(keyHasUse)
}

/** The same for a key of another feature. */
export const demandNoVoiceKey = (settings: VoiceSettingsView, key: string) => {
  if (ownUses.some((use) => settings[use] === key)) throw new CoreError(keyHasUse)
}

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
    const bound = [pushToTalk ? pttKey : '', muteKey, deafenKey, ...(more?.keys ?? [])].filter(Boolean)
    if (typeof window === 'undefined' || bound.length === 0) return
    const keys = [...new Set(bound.flatMap(keysOf))]
    const { voice } = this
    const held = new Set<string>()
    const onPress = (key: string, pressed: boolean) => {
      if (!pressed) {
        held.delete(key)
        if (pushToTalk && keysOf(pttKey).includes(key)) voice.pressed = false
        return
      }
      held.add(key)
      const meant = bound.filter((one) => keysOf(one).at(-1) === key && keysOf(one).every((each) => held.has(each)))
      // Ctrl+D isn't D
      const [chosen] = meant.sort((one, other) => keysOf(other).length - keysOf(one).length)
      if (!chosen) return
      if (pushToTalk && chosen === pttKey) voice.pressed = true
      else if (chosen === muteKey) voice.muted = !voice.muted
      else if (chosen === deafenKey) voice.deafened = !voice.deafened
      else more?.press(chosen)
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
