import { expect, test } from 'vitest'
import { soundLengthMs } from './sound_length'

const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))

/** A number as so many bytes, the lowest first. */
const number = (value: number, length: number) =>
  Array.from({ length }, (_, i) => String.fromCharCode(Math.floor(value / 256 ** i) % 256)).join('')

const wav = (dataSize: number, content: number) =>
  `RIFF${number(0, 4)}WAVELIST${number(3, 4)}abc\0fmt ${number(16, 4)}${number(1, 2)}${number(2, 2)}${number(48_000, 4)}` +
  `${number(192_000, 4)}${number(4, 2)}${number(16, 2)}data${number(dataSize, 4)}${'\0'.repeat(content)}`

const oggPage = (samples: number, content: string) =>
  `OggS\0\0${number(samples, 8)}${number(0, 12)}\x01${number(content.length, 1)}${content}`

test.each([
  ['a WAV', wav(96_000, 96_000), 500],
  ['a WAV that never learnt its length', wav(0xffffffff, 192_000), 1000],
  [
    'Ogg Opus',
    oggPage(0, `OpusHead\x01\x02${number(312, 2)}${number(0, 7)}`) + oggPage(9000, 'x') + oggPage(48_312, 'x'),
    1000,
  ],
  ['Ogg with something else in it', oggPage(0, '\x01vorbis'), undefined],
  ['a WAV without its end', wav(96_000, 96_000).slice(0, 50), undefined],
  ['anything else', 'hello', undefined],
])('%s', (_name, content, length) => {
  expect(soundLengthMs(bytes(content))).toBe(length)
})
