/** Keys and mouse buttons for talking and muting. */
import type { VoiceKeyView, VoiceSettingsView } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { hearGlobalKeys } from '../../../src/platform/global_keys'
import { inEachWindow, isOneInFront } from '../../../src/platform/own_windows'
import { part } from '../../../src/platform/part'
import { isForText } from '../../../src/platform/text_fields'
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

const isButton = (key: string) => key.startsWith('Mouse')

const ofButton = ({ button }: MouseEvent): VoiceKeyView => ({
  key: `Mouse${button}`,
  label: button === 1 ? 'Middle mouse button' : `Mouse button ${button + 1}`,
})

/** A combination names its keys, the last one last; which of the others was held down first makes no difference. */
const together = (held: Iterable<VoiceKeyView>, last?: VoiceKeyView): VoiceKeyView => {
  const keys = [...held].sort((one, other) => (one.key < other.key ? -1 : 1))
  if (last) keys.push(last)
  return { key: keys.map(({ key }) => key).join('+'), label: keys.map(({ label }) => label).join(' + ') }
}

const keysOf = (bound: string) => bound.split('+')

const isModifier = (key: string) => /^(Shift|Control|Alt|Meta)(Left|Right)$/.test(key)

/** Other keys may follow, and mean something else with them. */
const mayGoOn = (bound: string) => keysOf(bound).every(isModifier)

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
      else if (isModifier(event.code)) held.set(event.code, ofKey(event))
      else end(together(held.values(), ofKey(event)))
    }
    // a modifier is meant by itself only when nothing else was pressed with it. It goes on to others: whoever still talks by
    // a key that they hold is silent when they let it go
    const letGo = (event: KeyboardEvent) => {
      event.preventDefault()
      if (held.has(event.code)) end(together(held.values()))
    }
    const takeButton = (event: MouseEvent) => {
      if (event.button === mainButton) return end(undefined)
      keep(event)
      end(together(held.values(), ofButton(event)))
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

interface Hearer {
  /** Answers whether that did something: then the key does nothing else. */
  press(key: string, isForText: boolean): boolean
  letGo(key: string): void
  /** Nobody hears in these windows what is let go in another one. */
  leave(): void
}

const hearInFront = ({ press, letGo, leave }: Hearer) => {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  const used = new Set<string>()
  const keep = (event: Event, key: string) => {
    used.add(key)
    event.preventDefault()
    event.stopPropagation()
  }
  const unfollow = inEachWindow((target) => {
    // before whatever has the focus, and after somebody who chooses a key
    const page = target.document
    const pressKey = (event: KeyboardEvent) => {
      const { code, repeat } = event
      if (repeat ? used.has(code) && !isForText(event) : press(code, isForText(event))) keep(event, code)
    }
    const pressButton = (event: MouseEvent) => {
      const { key } = ofButton(event)
      if (press(key, false)) keep(event, key)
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
      leave()
    }
    // of the window itself, not of what is in it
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
  async hear({ pushToTalk, pttKey: talkKey, muteKey, deafenKey }: VoiceSettingsView, more?: MoreKeys) {
    this.stop()
    const pttKey = pushToTalk ? talkKey : ''
    const bound = [pttKey, muteKey, deafenKey, ...(more?.keys ?? [])].filter(Boolean)
    if (typeof window === 'undefined' || bound.length === 0) return
    const { voice } = this
    const held = new Set<string>()
    /** What waits until it is let go, since it may go on. */
    let waiting = ''
    let isHeardEverywhere = false
    const act = (chosen: string) => {
      if (chosen === muteKey) voice.muted = !voice.muted
      else if (chosen === deafenKey) voice.deafened = !voice.deafened
      else more?.press(chosen)
    }
    const press = (key: string, isForText: boolean) => {
      held.add(key)
      waiting = ''
      if (isForText) return false
      const isMeant = (one: string) =>
        keysOf(one).every((each) => held.has(each)) && (mayGoOn(one) ? isModifier(key) : keysOf(one).at(-1) === key)
      // Ctrl+D isn't D
      const [chosen] = bound.filter(isMeant).sort((one, other) => keysOf(other).length - keysOf(one).length)
      if (!chosen) return false
      if (chosen === pttKey) voice.pressed = true
      else if (mayGoOn(chosen)) waiting = chosen
      else act(chosen)
      return !mayGoOn(chosen)
    }
    const letGo = (key: string) => {
      held.delete(key)
      if (keysOf(pttKey).includes(key)) voice.pressed = false
      if (!keysOf(waiting).includes(key)) return
      if (waiting) act(waiting)
      waiting = ''
    }
    const endInFront = hearInFront({
      press: (key, isForText) => {
        // here it goes on as a shortcut; in a game people talk while they play
        if (mayGoOn(pttKey) && !keysOf(pttKey).includes(key) && !isButton(key)) voice.pressed = false
        return press(key, isForText)
      },
      letGo,
      leave: () => {
        waiting = ''
        if (!isHeardEverywhere) for (const key of held) letGo(key)
      },
    })
    const everywhere = hearGlobalKeys([...new Set(bound.flatMap(keysOf))], (key, pressed) => {
      if (!pressed) letGo(key)
      // Velwyn's own windows know what is written there
      else if (!isOneInFront()) press(key, false)
    })
    this.#end = () => {
      endInFront()
      everywhere.end()
      voice.pressed = false
    }
    isHeardEverywhere = await everywhere.heard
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
