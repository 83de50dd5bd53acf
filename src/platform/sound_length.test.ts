import { expect, test } from 'vitest'
import { soundLengthMs } from './sound_length'

const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))

/** Writes a number as `length` bytes, the lowest first. */
const number = (value: number, length: number) =>
  Array.from({ length }, (_, i) => String.fromCharCode(Math.floor(value / 256 ** i) % 256)).join('')

interface Wav {
  /** The length in the header, if it isn't the real one. */
  readonly says?: number
  readonly rate?: number
  readonly after?: string
}

/** Stereo, 16 bits. */
const wav = (content: number, { says = content, rate = 48_000, after = '' }: Wav = {}) =>
  `RIFF${number(0, 4)}WAVELIST${number(3, 4)}abc\0fmt ${number(16, 4)}${number(1, 2)}${number(2, 2)}${number(rate, 4)}` +
  `${number(192_000, 4)}${number(4, 2)}${number(16, 2)}data${number(says, 4)}${'\0'.repeat(content)}${after}`

/** An Ogg page of packets with one byte each. Its header claims that the sound ends after `samples`. */
const oggPage = (samples: number, packets: string, flags = 0) =>
  `OggS\0${number(flags, 1)}${number(samples, 8)}${number(0, 12)}${number(packets.length, 1)}${'\x01'.repeat(packets.length)}${packets}`

const opusHead = `OpusHead\x01\x02${number(312, 2)}${number(0, 7)}`
const oggHead = `OggS\0\x02${number(0, 20)}\x01${number(opusHead.length, 1)}${opusHead}${oggPage(0, 'T')}`
/** Packets of 20 ms each. */
const packets = (count: number) => 'x'.repeat(count)

test.each([
  ['a WAV', wav(96_000), 500],
  ['a WAV whose header has no length', wav(192_000, { says: 0xffffffff }), 1000],
  ['a WAV with few samples a second', wav(96_000, { rate: 8 }), 3_000_000],
  ['a WAV that goes on where it seems to end', wav(96, { after: `data${number(96_000, 4)}` }), undefined],
  ['Ogg Opus', oggHead + oggPage(24_000, packets(25)) + oggPage(48_312, packets(26)), 1000],
  ['Ogg Opus that says it is short', oggHead + oggPage(960, packets(250)) + oggPage(960, packets(250)), 9993.5],
  ['Ogg with a page inside of another', oggHead + oggPage(960, oggPage(960, packets(50))), undefined],
  ['Ogg with something else in it', oggPage(0, '\x01vorbis', 2), undefined],
  ['a WAV without its end', wav(96_000).slice(0, 50), undefined],
  ['anything else', 'hello', undefined],
])('the length of %s', (_name, content, length) => {
  expect(soundLengthMs(bytes(content))).toBe(length)
})
