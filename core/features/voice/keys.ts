/** Keys and mouse buttons for talking and muting, while the window is in front. */
import type { VoiceKeyView } from '../../../src/core_bridge/core'
import { part } from '../../../src/platform/part'
import type { Session } from '../../page/session'
import { equipmentOf } from './equipment'
import { voiceOf } from './voice'

/** Nobody waits for a key forever. */
const captureMs = 30_000
const mainButton = 0

const ofKey = ({ code, key }: KeyboardEvent): VoiceKeyView => ({
  key: code,
  // a letter as it is on this keyboard, anything else by its name
  label: key.trim().length === 1 ? key.toUpperCase() : code.replace(/([a-z])([A-Z0-9])/g, '$1 $2'),
})

const ofButton = ({ button }: MouseEvent): VoiceKeyView => ({ key: `Mouse${button}`, label: `Mouse ${button + 1}` })

/** The next key or button that the person presses; nothing when they press Escape. */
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
    window.addEventListener(
      'keydown',
      (event) => take(event, event.key === 'Escape' ? undefined : ofKey(event)),
      options,
    )
    window.addEventListener(
      'mousedown',
      (event) => {
        if (event.button !== mainButton) take(event, ofButton(event))
      },
      options,
    )
  })

/** Listens for the bound keys as long as the session lasts. */
export const voiceKeysOf = part((session: Session) => {
  if (typeof window === 'undefined') return
  const press = (key: string) => {
    const { pttKey, muteKey, deafenKey } = equipmentOf(session).settings.present
    const voice = voiceOf(session)
    if (key === pttKey) voice.pressed = true
    if (key === muteKey) voice.muted = !voice.muted
    if (key === deafenKey) voice.deafened = !voice.deafened
  }
  const release = (key?: string) => {
    const { pttKey } = equipmentOf(session).settings.present
    if (key === undefined || key === pttKey) voiceOf(session).pressed = false
  }
  window.addEventListener('keydown', (event) => {
    if (!event.repeat) press(event.code)
  })
  window.addEventListener('keyup', (event) => release(event.code))
  window.addEventListener('mousedown', (event) => press(ofButton(event).key))
  window.addEventListener('mouseup', (event) => release(ofButton(event).key))
  // the key may be released in another window
  window.addEventListener('blur', () => release())
})
