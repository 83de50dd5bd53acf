/*
 * Sends browser key and mouse events to `captureKey` and `VoiceHotkeys`, then checks the chosen
 * key or a plain object that the hotkeys change. A combination that `captureKey` returns goes back
 * in as a setting, so both have to agree on its format. Listeners stay on the page until a choice
 * or `stop` ends them, and one left running would take keys from the next test.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { VoiceSettingsView } from '../../../src/core_bridge/core'
import { make } from '../../../src/core_bridge/wire'
import { captureKey, VoiceHotkeys } from './hotkeys'

test('a click ends the choice of a key, and typing works again', async () => {
  const field = document.createElement('input')
  document.body.append(field)
  const captured = captureKey()
  // The main button ends the choice without being swallowed, so this click still focuses the field
  // for the typing below.
  await userEvent.click(field)
  expect(await captured).toBeUndefined()
  await userEvent.keyboard('m')
  expect(field.value).toBe('m')

  const again = captureKey()
  await userEvent.keyboard('m')
  expect(await again).toEqual({ key: 'KeyM', label: 'M' })
  // Still one "m": the chosen key's default action was prevented.
  expect(field.value).toBe('m')
  field.remove()
})

const listen = (settings: Partial<VoiceSettingsView>) => {
  const voice = { muted: false, deafened: false, pressed: false }
  const keys = new VoiceHotkeys(voice)
  // Not awaited: `listen` sets up its listeners before its only `await`.
  void keys.listen(make(VoiceSettingsView, settings))
  return { voice, keys }
}

test('a combination is stored as a whole, and doesn’t do what one of its keys does', async () => {
  const both = captureKey()
  await userEvent.keyboard('{Control>}{Shift>}d{/Shift}{/Control}')
  const { key = '', label } = (await both) ?? {}
  expect(label).toBe('Left Ctrl + Left Shift + D')
  const alone = captureKey()
  await userEvent.keyboard('{Control}')
  expect(await alone).toEqual({ key: 'ControlLeft', label: 'Left Ctrl' })

  const { voice, keys } = listen({ muteKey: 'KeyD', deafenKey: key })
  // With all three held, both `KeyD` and the combination match. The one with three keys wins over
  // the one with one, so only `deafened` changes.
  await userEvent.keyboard('{Control>}{Shift>}d{/Shift}{/Control}')
  expect(voice).toEqual({ muted: false, deafened: true, pressed: false })
  await userEvent.keyboard('{Control>}a{/Control}d')
  expect(voice).toEqual({ muted: true, deafened: true, pressed: false })
  keys.stop()
})

test('a key that types text doesn’t open the microphone, and a key that opens it types nothing', async () => {
  const field = document.createElement('textarea')
  const typed: string[] = []
  const note = ({ key }: KeyboardEvent) => typed.push(key)
  document.body.append(field)
  // Without `capture` this runs last, and sees only keys that the hotkeys let through.
  window.addEventListener('keydown', note)
  const { voice, keys } = listen({ pushToTalk: true, pttKey: 'KeyV', muteKey: 'KeyM', deafenKey: 'F8' })
  field.focus()
  await userEvent.keyboard('{v>}')
  expect(voice.pressed).toBe(false)
  await userEvent.keyboard('{/v}m{Shift>}V{/Shift}{F8}')
  expect([field.value, voice.muted, voice.deafened]).toEqual(['vmV', false, true])
  field.blur()
  typed.length = 0
  await userEvent.keyboard('{v>}')
  expect(voice.pressed).toBe(true)
  await userEvent.keyboard('{/v}m')
  expect([voice.pressed, voice.muted, typed]).toEqual([false, true, []])
  window.removeEventListener('keydown', note)
  keys.stop()
})

test('a modifier acts by itself only when no other key follows', async () => {
  const { voice, keys } = listen({ pushToTalk: true, pttKey: 'AltLeft', muteKey: 'ControlLeft' })
  // Control waits for its release, but `a` clears the waiting modifier, so nothing is toggled.
  await userEvent.keyboard('{Control>}a{/Control}')
  expect(voice.muted).toBe(false)
  await userEvent.keyboard('{Control}')
  expect(voice.muted).toBe(true)
  const field = document.createElement('input')
  document.body.append(field)
  field.focus()
  await userEvent.keyboard('{Alt>}')
  // a click doesn't interrupt push-to-talk
  await userEvent.click(document.body)
  expect(voice.pressed).toBe(true)
  // Alt is still down here: another key ends the talking, not the release.
  await userEvent.keyboard('a')
  expect(voice.pressed).toBe(false)
  await userEvent.keyboard('{/Alt}')
  field.remove()
  keys.stop()
})
