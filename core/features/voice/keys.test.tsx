/*
 * Checks `captureKey` and `VoiceKeys` with browser input, from choosing a key to what it changes
 * in a plain voice object. The combination chosen in the second test becomes its `deafenKey`, so
 * it relies on the stored format.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { VoiceSettingsView } from '../../../src/core_bridge/core'
import { make } from '../../../src/core_bridge/wire'
import { captureKey, VoiceKeys } from './keys'

test('whoever clicks somewhere instead of pressing a key writes on undisturbed', async () => {
  const field = document.createElement('input')
  document.body.append(field)
  const captured = captureKey()
  await userEvent.click(field)
  expect(await captured).toBeUndefined()
  await userEvent.keyboard('m')
  expect(field.value).toBe('m')

  const again = captureKey()
  await userEvent.keyboard('m')
  expect(await again).toEqual({ key: 'KeyM', label: 'M' })
  expect(field.value).toBe('m')
})

test('a combination is kept whole, and works nothing that one of its keys does', async () => {
  const both = captureKey()
  // `d` ends the choice; the modifiers held before it are sorted by code, giving
  // `ControlLeft+ShiftLeft+KeyD`.
  await userEvent.keyboard('{Control>}{Shift>}d{/Shift}{/Control}')
  const { key = '', label } = (await both) ?? {}
  expect(label).toBe('Left Ctrl + Left Shift + D')
  const alone = captureKey()
  // Alone, a modifier is chosen on its release.
  await userEvent.keyboard('{Control}')
  expect(await alone).toEqual({ key: 'ControlLeft', label: 'Left Ctrl' })

  const voice = { muted: false, deafened: false, pressed: false }
  const keys = new VoiceKeys(voice)
  void keys.hear(make(VoiceSettingsView, { muteKey: 'KeyD', deafenKey: key }))
  await userEvent.keyboard('{Control>}{Shift>}d{/Shift}{/Control}')
  expect(voice).toEqual({ muted: false, deafened: true, pressed: false })
  // `a` completes nothing bound. Control is up again before `d`, so `KeyD` matches by itself and
  // mutes, while `deafened` keeps its earlier value.
  await userEvent.keyboard('{Control>}a{/Control}d')
  expect(voice).toEqual({ muted: true, deafened: true, pressed: false })
  keys.stop()
})
