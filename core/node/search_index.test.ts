/*
 * Runs word search against real SQLite databases in temporary folders, and checks separately how
 * texts are normalised. Messages are written through `Rows` in encoded form and looked up again
 * with `rows.search`, which is limited to 9 hits here, so an expected 9 means nine or more. Some
 * checks go past the API: they read the raw database file, or plant an old index and reopen the
 * folder. Each database is closed before its folder is deleted.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { emptyOf, encode } from '../../src/core_bridge/wire'
import { newOpenChannelId, randomId } from '../model/ids'
import { channelScope } from '../model/kind'
import { Content, Message, message, textContent } from '../model/rows'
import { normalized } from '../model/searched'
import { openDatabase } from './database'
import { Rows } from './rows'

test('words of deleted messages are removed from the file: immediately for one message, in parts for a whole channel', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-words-'))
  const database = openDatabase(folder)
  const rows = new Rows(database)
  // The channel id has to be an open one, because messages of other channels are not indexed.
  const scope = channelScope(randomId(), newOpenChannelId())
  const said = (text: string) => ({ ...emptyOf(Message), box: encode(Content, textContent(text)) })
  // The nesting means one requirement, met by one alternative, which is a sequence of one word.
  const find = (word: string) => rows.search([scope], [[[word]]], 9).length
  const isInFile = (word: string) => {
    // Recent writes may still be in the write-ahead log, so they are moved into `node.db` before
    // its bytes are read.
    database.pragma('wal_checkpoint(TRUNCATE)')
    return readFileSync(join(folder, 'node.db'), 'latin1').includes(word)
  }
  const ids = Array.from({ length: 300 }, randomId)
  for (const [i, id] of ids.entries()) rows.put(scope, message, id, said(`zebrafinch${i} quokkasong`))
  // `zebrafinch7` also begins `zebrafinch70` to `zebrafinch79`, so 11 messages match and the limit
  // cuts them to 9.
  expect([find('quokka'), find('zebrafinch7'), isInFile('quokkasong')]).toEqual([9, 9, true])

  // what a word contains can't change the query
  expect([find('none" OR "quokka'), find('none" ) "')]).toEqual([0, 0])

  const [first = '', second = ''] = ids
  rows.put(scope, message, first, said('axolotldance'))
  // A withdrawn message has no words for the index, so this put only removes the former ones.
  rows.put(scope, message, first, { ...emptyOf(Message), withdrawn: true })
  rows.put(scope, message, second, said('wombatwaltz'))
  expect([find('axolotl'), find('wombat'), isInFile('axolotldance')]).toEqual([0, 1, false])

  rows.erase(scope)
  // Each call does a part of the work, so it is repeated until nothing is left; only then is the
  // file checked.
  while (rows.tidyWords());
  expect([isInFile('quokkasong'), isInFile('wombatwaltz')]).toEqual([false, false])
  database.close()
  rmSync(folder, { recursive: true })
})

test('the index of an earlier version is replaced: there messages of two communities could have the same number', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-words-'))
  const database = openDatabase(folder)
  const before = new Rows(database)
  const said = (text: string) => ({ ...emptyOf(Message), box: encode(Content, textContent(text)) })
  const [one, other] = [0, 0].map(() => channelScope(randomId(), newOpenChannelId())) as [string, string]
  before.put(one, message, randomId(), said('the price is 4711'))
  before.put(one, message, randomId(), said('the price is lower'))
  // it has the birth of the first message, but comes last
  const value = encode(Message, said('the price is secret'))
  before.bring(other, { kind: message.number, id: randomId(), value, sealedWith: undefined, born: 1 })
  // The planted row carries two channel words and words from both messages, so `4711` would match
  // in either channel. It lacks `price`, so finding that below takes an index rebuilt from the
  // stored rows.
  database.exec(`DROP TABLE words; CREATE VIRTUAL TABLE words USING fts5 (channel, text, content = '');
    INSERT INTO words (rowid, channel, text) VALUES (4097, 'c1 c2', '4711 secret')`)
  database.pragma('user_version = 202')
  database.close()

  const opened = openDatabase(folder)
  const rows = new Rows(opened)
  const find = (scopes: string[], word: string) => rows.search(scopes, [[[word]]], 9).map(({ row }) => row.born)
  expect(find([one, other], 'price')).toEqual([2, 1, 1])
  expect([find([one], '4711'), find([other], '4711'), find([other], 'secret')]).toEqual([[1], [], [1]])
  opened.close()
  rmSync(folder, { recursive: true })
})

test('texts are compared regardless of how people write them', () => {
  expect(['STRASSE', 'Straße', 'STRAẞE'].map(normalized)).toEqual(['strasse', 'strasse', 'strasse'])
  expect(normalized('Ｃafé')).toBe('cafe')
})

test('a text with thousands of accents on one letter is normalised quickly', () => {
  // The two marks are in reverse canonical order, so normalising has to reorder a run of a
  // million; only 30 are kept.
  expect(normalized(`A${'\u0f74\u0f72'.repeat(500_000)}b`)).toMatch(/^a.{30}b$/u)
})

test('the beginning of a word is found unless the node has too many such words, which would hold up others', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-words-'))
  const database = openDatabase(folder)
  const rows = new Rows(database)
  const scope = channelScope(randomId(), newOpenChannelId())
  const say = (text: string) =>
    rows.put(scope, message, randomId(), { ...emptyOf(Message), box: encode(Content, textContent(text)) })
  const find = (...words: readonly string[]) => words.map((word) => rows.search([scope], [[[word]]], 9).length)
  say('quokkasong zebra zebrafinch')
  expect(find('zebr', 'quokka')).toEqual([1, 1])
  const many = Array.from({ length: 50_000 }, (_, i) => `zebra${i}`)
  database.transaction(() => {
    for (let i = 0; i < many.length; i += 500) say(many.slice(i, i + 500).join(' '))
  })()
  // Over 50,000 words begin with `zebr`, so it finds only itself: nothing. `zebra` is a whole word
  // in the first message. `zebra77` begins just 111 words (77, 770–779, 7700–7799), which lie in
  // three messages of 500 words. `zeb` has three letters, so its beginnings are found regardless
  // of their number.
  expect(find('zebr', 'zebra', 'zebra77', 'zeb', 'quokka')).toEqual([0, 1, 3, 9, 1])
  database.close()
  rmSync(folder, { recursive: true })
})
