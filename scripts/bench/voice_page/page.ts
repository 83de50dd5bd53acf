/** Plays the voices of several people at the same time. */
import type { Bytes } from '../../../core/model/keys'
import { SoundSender } from '../../../core/page/media/sound_sender'
import { Speakers } from '../../../core/page/media/speakers'
import { Voice } from '../../../core/page/media/voice'
import { VoiceGate } from '../../../core/page/media/voice_gate'
import { Tone } from '../../../tests/tones'

const playedMs = 8000
/** How much sound a packet contains. */
const packetMs = 20

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Records about a second of sound as encoded packets. */
const record = async () => {
  const tone = new Tone(300)
  const packets: Bytes[] = []
  // lets every sound pass
  const gate = new VoiceGate({ thresholdDb: -100, pushToTalk: false, releaseMs: 0 })
  const sender = new SoundSender(tone.track, gate, (packet) => packets.push(packet), console.error)
  while (packets.length < 50) await wait(20)
  sender.stop()
  await tone.stop()
  return packets
}

declare global {
  /** Plays `count` voices for eight seconds. */
  var playVoices: (count: number) => Promise<void>
}

globalThis.playVoices = async (count) => {
  const packets = await record()
  const speakers = new Speakers()
  const voices = Array.from({ length: count }, () => new Voice(speakers))
  const start = performance.now()
  for (let sent = 0; performance.now() - start < playedMs; await wait(10)) {
    for (; sent * packetMs < performance.now() - start; sent++) {
      const packet = packets[sent % packets.length]
      if (packet) for (const voice of voices) voice.play(packet)
    }
  }
  for (const voice of voices) voice.close()
  await speakers.close()
}
