/*
 * Feeds a gate made-up levels in pieces of 10 ms and counts how long it stays open, so no
 * microphone or clock is needed. Calls within a test build on the state that the earlier ones
 * left.
 */
import { expect, test } from 'vitest'
import { type GateSettings, VoiceGate } from './voice_gate'

const automatic: GateSettings = { thresholdDb: undefined, pushToTalk: false, releaseMs: 0 }

/** Lets a gate hear a level for a while. Returns for how many milliseconds of that it was open. */
const hear = (gate: VoiceGate, levelDb: number, ms: number) => {
  let openMs = 0
  for (let at = 0; at < ms; at += 10) {
    gate.hear(levelDb, 10)
    if (gate.isOpen) openMs += 10
  }
  return openMs
}

test('speech opens the gate and short pauses leave it open', () => {
  const gate = new VoiceGate(automatic)
  expect(hear(gate, -75, 1000)).toBe(0)
  expect(hear(gate, -30, 100)).toBe(100)
  expect(hear(gate, -75, 300)).toBe(300)
  expect(hear(gate, -30, 100)).toBe(100)
  // Each loud piece sets the remaining time to 400 ms, and a quiet one takes off its 10 ms before
  // the check, so 390 ms count here.
  expect(hear(gate, -75, 2000)).toBeLessThan(500)
})

test('a noisy room is learnt within seconds, and speech still stands out from it', () => {
  const gate = new VoiceGate(automatic)
  // The noise estimate climbs from -72 dB by 4 dB per second, so it reaches -50 after 5.5 seconds
  // and the threshold settles at -38.
  hear(gate, -50, 10_000)
  expect(hear(gate, -50, 5000)).toBe(0)
  expect(hear(gate, -28, 200)).toBe(200)
})

test('a chosen threshold doesn’t follow the background noise', () => {
  const gate = new VoiceGate({ ...automatic, thresholdDb: -20 })
  expect(hear(gate, -21, 1000)).toBe(0)
  expect(hear(gate, -19, 1000)).toBe(1000)
})

test('with push to talk only the key counts, and sending goes on a little after it', () => {
  const gate = new VoiceGate({ ...automatic, pushToTalk: true, releaseMs: 200 })
  expect(hear(gate, -10, 500)).toBe(0)
  gate.pressed = true
  expect(hear(gate, -90, 500)).toBe(500)
  gate.pressed = false
  expect(hear(gate, -10, 1000)).toBeLessThanOrEqual(200)
  gate.pressed = true
  gate.muted = true
  expect(hear(gate, -10, 500)).toBe(0)
})
