/*
 * Pins down the bytes that the codecs write, and how reading treats messages that are damaged,
 * newer or repeated. The bytes carry no types, so each case pairs a message with its codec.
 */
import { expect, test } from 'vitest'
import {
  bool,
  bytes,
  type Codec,
  decode,
  encode,
  f64,
  fields,
  i64,
  list,
  oneOf,
  optional,
  record,
  text,
  u32,
  u64,
  type Value,
} from './wire'

const hex = (message: Uint8Array) => Array.from(message, (byte) => byte.toString(16).padStart(2, '0')).join(' ')
/**
 * Without the filter an empty string would become one zero byte instead of none, since splitting
 * it gives one empty part.
 */
const fromHex = (message: string) =>
  Uint8Array.from(message.split(' ').filter(Boolean), (byte) => Number.parseInt(byte, 16))

/**
 * `T` ties the value to its codec, and the cast then lets cases of different types share one
 * table.
 */
const form = <T>(codec: Codec<T>, value: T, message: string) => ({ codec: codec as Codec<unknown>, value, message })

// Each case is checked in both directions. 300 is 0x12c, so its lowest byte 2c comes first, and
// the length of 'é' is 2 because it counts bytes, not characters.
test.each([
  form(text, 'abc', '03 00 00 00 61 62 63'),
  form(text, 'é', '02 00 00 00 c3 a9'),
  form(text, '', '00 00 00 00'),
  form(bool, true, '01'),
  form(optional(u32), undefined, '00'),
  form(optional(u32), 5, '01 05 00 00 00'),
  form(u32, 300, '2c 01 00 00'),
  form(i64, -2, 'fe ff ff ff ff ff ff ff'),
  form(u64, 1_798_761_600_000, '00 d4 8b ce a2 01 00 00'),
  form(f64, 0.5, '00 00 00 00 00 00 e0 3f'),
  form(bytes, Uint8Array.of(7, 8), '02 00 00 00 07 08'),
  form(list(text), ['a', ''], '02 00 00 00 01 00 00 00 61 00 00 00 00'),
  form(fields({ key: text, value: text }), { key: 'k', value: 'v' }, '01 00 00 00 6b 01 00 00 00 76'),
])('$value travels as $message', ({ codec, value, message }) => {
  expect(hex(encode(codec, value))).toBe(message)
  expect(decode(codec, fromHex(message))).toEqual(value)
})

test('a message with a wrong length or an invalid text is refused', () => {
  // In order: a text longer than its message, a length that reads as -1, a byte that UTF-8 doesn't
  // allow, a count of 2147483647 with a single item behind it, and a number cut off after two of
  // its four bytes.
  const refused: [Codec<unknown>, string][] = [
    [text, '05 00 00 00 61'],
    [text, 'ff ff ff ff 61'],
    [text, '01 00 00 00 ff'],
    [list(u32), 'ff ff ff 7f 01 00 00 00'],
    [fields({ name: text, count: u32 }), '01 00 00 00 61 01 00'],
  ]
  for (const [codec, message] of refused) expect(() => decode(codec, fromHex(message)), message).toThrow()
})

test('bytes that were read keep nothing else of their message in memory, also at a node, which gets it as a Buffer', () => {
  const message = Buffer.from([2, 0, 0, 0, 7, 8, ...Array(1000).fill(0)])
  // A view would report the size of the buffer behind it, which is at least the message's 1006
  // bytes.
  expect(decode(bytes, message).buffer.byteLength).toBe(2)
})

test('a word that only a newer version knows is read as the first one', () => {
  const newer = encode(oneOf('text', 'forum', 'stage'), 'stage')
  expect(decode(oneOf('text', 'forum'), newer)).toBe('text')
})

test('a record that is read again unchanged is the same object', () => {
  const Person = record('Person', { id: text, names: list(text), age: optional(u32) })
  const people = list(Person)
  const ada: Value<typeof Person> = { id: 'a', names: ['Ada', 'Lovelace'] }
  const bob: Value<typeof Person> = { id: 'b', names: ['Bob'], age: 40 }
  const before = decode(people, encode(people, [ada, bob]))
  // Ada's bytes are the same as before, so `record` finds the earlier object under them and drops
  // the fresh one. Bob's differ in the age, which makes a new key.
  const after = decode(people, encode(people, [ada, { ...bob, age: 41 }]))
  expect(after[0]).toBe(before[0])
  expect(after[1]).not.toBe(before[1])
  expect(after[1]?.age).toBe(41)
})
