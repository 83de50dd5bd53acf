/** Keys and mouse buttons for talking and muting. */
import type { VoiceKeyView, VoiceSettingsView } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { listenToGlobalKeys } from '../../../src/platform/global_keys'
import { inEachWindow, isOneInFront } from '../../../src/platform/own_windows'
import { part } from '../../../src/platform/part'
import { isForText } from '../../../src/platform/text_fields'
import type { Session } from '../../page/session'

/** If the person presses no key, choosing one ends after this time. */
const captureMs = 30_000
const mainButton = 0

const modifiers: Readonly<Record<string, string>> = { Control: 'Ctrl', Meta: 'Super' }

/** The key's name, in words that the application can translate: "Left Ctrl", "Numpad 5", "Caps Lock". */
const nameOf = ({ code, key }: KeyboardEvent) => {
  const [, modifier = '', side] = /^(Shift|Control|Alt|Meta)(Left|Right)$/.exec(code) ?? []
  if (side) return `${side} ${modifiers[modifier] ?? modifier}`
  // letters as they are on this keyboard
  const isLetter = key.trim().length === 1 && !code.startsWith('Numpad')
  return isLetter ? key.toUpperCase() : code.replace(/([a-z])([A-Z0-9])/g, '$1 $2')
}

const ofKey = (event: KeyboardEvent): VoiceKeyView => ({ key: event.code, label: nameOf(event) })

const isButton = (key: string) => key.startsWith('Mouse')

const ofButton = ({ button }: MouseEvent): VoiceKeyView => ({
  key: `Mouse${button}`,
  label: button === 1 ? 'Middle mouse button' : `Mouse button ${button + 1}`,
})

/**
 * Names a combination of keys. The last key comes last; the others are sorted, since it makes no difference which was pressed
 * first.
 */
const combine = (held: Iterable<VoiceKeyView>, last?: VoiceKeyView): VoiceKeyView => {
  const keys = [...held].sort((one, other) => (one.key < other.key ? -1 : 1))
  if (last) keys.push(last)
  return { key: keys.map(({ key }) => key).join('+'), label: keys.map(({ label }) => label).join(' + ') }
}

const keysOf = (bound: string) => bound.split('+')

const isModifier = (key: string) => /^(Shift|Control|Alt|Meta)(Left|Right)$/.test(key)

/** Whether these are modifiers alone: another key may follow, and make a shortcut of them. */
const isModifierOnly = (bound: string) => keysOf(bound).every(isModifier)

/**
 * Resolves with the next key, combination or mouse button that the person presses; with undefined if they press Escape, click
 * or close a window instead.
 */
export const captureKey = () =>
  new Promise<VoiceKeyView | undefined>((resolve) => {
    const listening = new AbortController()
    const end = (key: VoiceKeyView | undefined) => {
      listening.abort()
      clearTimeout(timeout)
      resolve(key)
    }
    const timeout = setTimeout(end, captureMs, undefined)
    const options = { capture: true, signal: listening.signal }
    const held = new Map<string, VoiceKeyView>()
    const swallow = (event: Event) => {
      event.preventDefault()
      event.stopPropagation()
    }
    const takeKey = (event: KeyboardEvent) => {
      swallow(event)
      if (event.key === 'Escape') end(undefined)
      else if (isModifier(event.code)) held.set(event.code, ofKey(event))
      else end(combine(held.values(), ofKey(event)))
    }
    // A modifier counts by itself if it is released before another key is pressed. Other listeners get this event too: if the
    // person holds their push-to-talk key, its release has to end the talking.
    const letGo = (event: KeyboardEvent) => {
      event.preventDefault()
      if (held.has(event.code)) end(combine(held.values()))
    }
    const takeButton = (event: MouseEvent) => {
      if (event.button === mainButton) return end(undefined)
      swallow(event)
      end(combine(held.values(), ofButton(event)))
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

const voiceUses = ['pttKey', 'muteKey', 'deafenKey'] as const

/** Refuses a key that was just chosen and does something else already. */
export const demandOneUse = (
  settings: VoiceSettingsView,
  before: VoiceSettingsView,
  /** Keys of other features. */
  taken: readonly string[],
) => {
  const chosen = voiceUses.find((use) => settings[use] !== '' && settings[use] !== before[use])
  if (!chosen) return
  const key = settings[chosen]
  const other = voiceUses.find((use) => use !== chosen && settings[use] === key)
  if (other && chosen !== 'pttKey') {
    throw new CoreError(
      other === 'pttKey'
        ? 'That key is already your push-to-talk key. Choose another one.'
        : 'Toggle mute and toggle deafen need different keys.',
    )
  }
  if (other || taken.includes(key)) throw new CoreError(keyHasUse)
}

/** The same for a key of another feature. */
export const demandFreeKey = (
  settings: VoiceSettingsView,
  key: string,
  /** That feature's keys for its other actions. */
  taken: readonly string[],
) => {
  if (taken.includes(key) || voiceUses.some((use) => settings[use] === key)) throw new CoreError(keyHasUse)
}

interface KeyListener {
  /** Returns whether the key did something here. Then nothing else gets it. */
  press(key: string, isForText?: boolean): boolean
  letGo(key: string): void
  /** A window has lost the focus, and won't be told when keys are released. */
  loseFocus(): void
}

const listenInOwnWindows = ({ press, letGo, loseFocus }: KeyListener) => {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  const used = new Set<string>()
  const swallow = (event: Event, key: string) => {
    used.add(key)
    event.preventDefault()
    event.stopPropagation()
  }
  const unfollow = inEachWindow((target) => {
    // on the document: before the focused element, but after `captureKey`, which listens on the window
    const page = target.document
    const pressKey = (event: KeyboardEvent) => {
      const { code, repeat } = event
      // a key that is held down repeats its event: it does nothing again, but nothing else gets it either
      const isUsed = repeat ? used.has(code) && !isForText(event) : press(code, isForText(event))
      if (isUsed) swallow(event, code)
    }
    const pressButton = (event: MouseEvent) => {
      const { key } = ofButton(event)
      if (press(key)) swallow(event, key)
    }
    const end = (event: Event, key: string) => {
      if (used.delete(key)) event.preventDefault()
      letGo(key)
    }
    page.addEventListener('keydown', pressKey, options)
    page.addEventListener('keyup', (event) => end(event, event.code), options)
    page.addEventListener('mousedown', pressButton, options)
    page.addEventListener('mouseup', (event) => end(event, ofButton(event).key), options)
    const forget = () => {
      used.clear()
      loseFocus()
    }
    // without `capture`, this is called only if the window itself loses the focus, not an element in it
    target.addEventListener('blur', forget, { signal: listening.signal })
  })
  return () => {
    listening.abort()
    unfollow()
  }
}

/** What the keys act on. */
interface Controlled {
  muted: boolean
  deafened: boolean
  /** The push-to-talk key is held down. */
  pressed: boolean
}

/** Keys of another feature that works in calls. */
export interface MoreHotkeys {
  readonly keys: readonly string[]
  press(key: string): void
}

/** Listens to the keys that the person has chosen, while they are in a voice channel. */
export class VoiceHotkeys {
  #end = () => {}

  constructor(private readonly voice: Controlled) {}

  /**
   * Starts to listen to the keys of these settings: in all programs, or only in Velwyn's windows if the system allows no more.
   */
  async listen({ pushToTalk, pttKey: talkKey, muteKey, deafenKey }: VoiceSettingsView, more?: MoreHotkeys) {
    this.stop()
    const pttKey = pushToTalk ? talkKey : ''
    const bound = [pttKey, muteKey, deafenKey, ...(more?.keys ?? [])].filter(Boolean)
    if (typeof window === 'undefined' || bound.length === 0) return
    const { voice } = this
    const held = new Set<string>()
    /** A bound modifier that is held down. It acts when it is released, since another key may follow. */
    let waitingModifier = ''
    let isHeardEverywhere = false
    const act = (chosen: string) => {
      if (chosen === muteKey) voice.muted = !voice.muted
      else if (chosen === deafenKey) voice.deafened = !voice.deafened
      else more?.press(chosen)
    }
    const press = (key: string, isForText = false) => {
      held.add(key)
      waitingModifier = ''
      if (isForText) return false
      const isPressed = (keys: string) =>
        keysOf(keys).every((each) => held.has(each)) &&
        (isModifierOnly(keys) ? isModifier(key) : keysOf(keys).at(-1) === key)
      // the longest combination counts: Ctrl+D isn't D
      const [chosen] = bound.filter(isPressed).sort((keys, other) => keysOf(other).length - keysOf(keys).length)
      if (!chosen) return false
      if (chosen === pttKey) voice.pressed = true
      else if (isModifierOnly(chosen)) waitingModifier = chosen
      else act(chosen)
      // other listeners get modifiers too: they may become a shortcut
      return !isModifierOnly(chosen)
    }
    const letGo = (key: string) => {
      held.delete(key)
      if (keysOf(pttKey).includes(key)) voice.pressed = false
      if (!keysOf(waitingModifier).includes(key)) return
      if (waitingModifier) act(waitingModifier)
      waitingModifier = ''
    }
    const endInFront = listenInOwnWindows({
      press: (key, isForText) => {
        // in Velwyn's windows a modifier with another key is a shortcut, and ends push-to-talk; in a game people go on talking
        // while they press other keys
        if (isModifierOnly(pttKey) && !keysOf(pttKey).includes(key) && !isButton(key)) voice.pressed = false
        return press(key, isForText)
      },
      letGo,
      loseFocus: () => {
        waitingModifier = ''
        if (!isHeardEverywhere) for (const key of held) letGo(key)
      },
    })
    const everywhere = listenToGlobalKeys([...new Set(bound.flatMap(keysOf))], (key, pressed) => {
      if (!pressed) letGo(key)
      // in Velwyn's own windows `listenInOwnWindows` does this: it knows whether somebody is typing
      else if (!isOneInFront()) press(key)
    })
    this.#end = () => {
      endInFront()
      everywhere.end()
      voice.pressed = false
    }
    isHeardEverywhere = await everywhere.worksEverywhere
  }

  stop() {
    this.#end()
    this.#end = () => {}
  }
}

/** Whether keys work while another program is in front. Tried once, with a key that hardly any keyboard has. */
export const keysWorkEverywhere = part(async (_session: Session) => {
  const { worksEverywhere, end } = listenToGlobalKeys(['F24'], () => {})
  const works = await worksEverywhere
  end()
  return works
})
