/*
 * Checks how tables, rooms, intents, objects, documents and dice formulas are read and written.
 * Most tests pass plain values to a reader and expect filled-in defaults, numbers moved into range
 * or a thrown error; others write a value, read it back and compare. The tests share only the
 * constant `room` and the helper `decode`, so they can run in any order. Limits are mostly tried
 * one step past the edge, so changing a bound in the model means changing its case here.
 */
import { expect, test } from 'vitest'
import { parseDiceFormula, rollDice } from './dice'
import { decodeDoc, emptyDoc, encodeDoc, pieceImage } from './documents'
import { decodeGameInfoList, decodeRoomView, kindFromWire } from './games'
import { decodeIntent, encodeIntent, type GameIntent } from './intents'
import { Obj, objectList } from './objects'
import { seededRandom } from './random'
import { decodeTableView, encodeTableView, hostPlayer, mySeatIndex } from './table_view'

const room = { community: 'aaa', channel: 'bbb' }
/**
 * Goes through JSON text, as the reader expects. Room and title are the same in each call, so two
 * decoded tables differ only in what was sent.
 */
const decode = (table: object) => decodeTableView(room, JSON.stringify(table), 'Evening')

test('missing members of a table get their defaults, and members of the wrong shape make the read fail', () => {
  const table = decode({
    id: 12,
    kind: 'crazy_eights',
    you: 3,
    host: 7,
    encrypted: 'no',
    seats: [null, { slot: 7 }, 5, { slot: 3, name: 'Ada' }],
    objects: [
      { id: 1, kind: { t: 'dice' } },
      { id: 2, layer: 'GM', kind: { t: 'token', label: 'G', color: 5e12 } },
      { id: 3, kind: { t: 'board', w: 400, h: 300, grid: true } },
      { id: 4, kind: { t: 'zone', label: 'Discard zone' } },
    ],
    poker: {
      players: {
        3: {
          hole: ['card:AS', null],
          best: { category: 'pair', rank: 'Q', kicker: '' },
          last: { move: 'raise', amount: 60 },
        },
      },
      log: [{ kind: 'turn', cards: ['card:QD'] }],
    },
  })
  // "no" is not a boolean, so `encrypted` falls back to its default of true and not to false.
  expect(table).toMatchObject({ key: { id: 12, room }, kind: 'crazyEights', encrypted: true, hostAway: false })
  // The null and the 5 both keep their places as empty seats, so Ada is at index 3. That her slot
  // is also 3 is a coincidence: the slot 7 sits at index 1.
  expect(mySeatIndex(table)).toBe(3)
  expect(hostPlayer(table)).toEqual({ slot: 7, account: '', name: '' })
  // An unknown kind becomes an empty note, and layer names are case-sensitive, so "GM" ends up as
  // "all". The colour 5e12 is cut to its maximum, a grid that isn't an object is left out, and a
  // zone without a rule is a plain area.
  expect([...table.objects.values()].map(({ layer, kind }) => ({ layer, kind }))).toEqual([
    { layer: 'all', kind: { t: 'note', text: '' } },
    { layer: 'all', kind: { t: 'token', image: '', size: 40, label: 'G', color: 0xffffffff, disc: true } },
    { layer: 'all', kind: { t: 'board', image: '', w: 400, h: 300 } },
    { layer: 'all', kind: { t: 'zone', label: 'Discard zone', w: 1, h: 1, rule: { t: 'area' } } },
  ])
  expect(table.poker).toMatchObject({ turnSeconds: 30, street: 'preflop', log: [{ cards: ['card:QD'] }] })
  // JSON keys are text, but the map is keyed by the seat as a number. A hidden card stays in the
  // list as undefined, so the other card keeps its position.
  expect(table.poker?.players.get(3)).toMatchObject({
    hole: ['card:AS', undefined],
    best: { rank: 'Q' },
    last: { move: 'raise', amount: 60 },
  })

  // Fallbacks end here: a list sent as an object, a number as a name, an object without a kind, a
  // player key that isn't a number and a move with one point each fail the whole read.
  for (const broken of [
    { seats: {} },
    { name: 5 },
    { objects: [{ id: 1 }] },
    { poker: { players: { a: {} } } },
    { backgammon: { legal: [[3]] } },
  ])
    expect(() => decode(broken), JSON.stringify(broken)).toThrow()
})

test('a view is the same after writing and reading it', () => {
  const table = decode({
    id: 4,
    kind: 'chess',
    seats: [{ slot: 1, account: 'a', name: 'A' }, null],
    objects: [{ id: 5, x: -3, kind: { t: 'deck', cards: ['card:2C', null], up: true } }],
    chess: { board: { e4: 'P' }, legal: { e4: ['e5'] }, lastFrom: 'e2', san: ['e4'], runningSince: 5, result: null },
    backgammon: { points: [2, -1], cubeOwner: 0, legal: [[24, 3]] },
  })
  // Writing drops the title and turns the key into a bare id; `decode` puts both back. The empty
  // seat and the hidden card have to survive as null in the JSON.
  expect(decode(encodeTableView(table))).toEqual(table)
})

test('unknown kinds of games are custom tables, and rooms and lists of games may be empty', () => {
  // This is the program's own spelling. The sent one is "crazy_eights", so the name isn't
  // recognized.
  expect(kindFromWire('crazyEights')).toBe('custom')
  expect(decodeRoomView(room, '').tables).toEqual([])
  expect(decodeRoomView(room, '{"tables":[{"id":3,"kind":"omaha"}]}').tables).toEqual([
    { key: { id: 3, room }, name: '', kind: 'omaha', players: 0, maxPlayers: 1, hostName: '', joined: false },
  ])
  expect(() => decodeRoomView(room, '{"tables":[5]}')).toThrow()
  expect(decodeGameInfoList('')).toEqual([])
  expect(() => decodeGameInfoList('[{"name":"nameless"}]')).toThrow()
})

test('intents are the same after writing and reading them, and unknown ones are refused', () => {
  // Each pair holds an intent and the exact JSON expected for it.
  const sent: readonly [GameIntent, object][] = [
    [
      { t: 'move', id: 7, x: -0.5, y: 2.49, done: true },
      { t: 'move', id: 7, x: -1, y: 2, done: true },
    ],
    [
      { t: 'chess', from: 'e7', to: 'e8' },
      { t: 'chess', from: 'e7', to: 'e8', promotion: '' },
    ],
    [
      { t: 'fog', cells: new Set(), reveal: true },
      { t: 'fog', cells: [], reveal: true },
    ],
    [{ t: 'next' }, { t: 'next' }],
  ]
  // Coordinates are sent as whole numbers, with -0.5 becoming -1. A missing promotion is written
  // as an empty text, and a set as a list, because JSON has no sets.
  for (const [intent, json] of sent) expect(encodeIntent(intent)).toEqual(json)
  expect(decodeIntent({ t: 'move', id: 7, x: 1e300, y: 4.6 })).toEqual({ t: 'move', id: 7, x: 5000, y: 5, done: false })

  // "constructor" is a name that plain objects inherit, so looking up the tag without checking for
  // own members would find something. Lists and texts that are too long are reported as missing.
  for (const [json, refusal] of [
    [{ t: 'cheat' }, 'missing entry'],
    [{ t: 'constructor' }, 'missing entry'],
    [{ t: 'poker', move: 'peek' }, 'not a poker move: peek'],
    [{ t: 'bgask', request: 'win' }, 'not a backgammon request: win'],
    [{ t: 'fog', cells: Array(10_001).fill(1) }, 'missing list'],
    [{ t: 'formula', formula: '1'.repeat(1001) }, 'missing text'],
  ] as const)
    expect(() => decodeIntent(json)).toThrow(refusal)
})

test('numbers and lists in files are brought into their bounds or refused', () => {
  const read = (kind: object) => Obj.read({ id: 1, x: -9e9, kind })
  expect(read({ t: 'die', sides: 0 })).toMatchObject({ x: -5000, kind: { sides: 2 } })
  expect(read({ t: 'board', w: 1e9, h: -4 })).toMatchObject({ kind: { w: 5000, h: 1 } })
  // Each side is within its own limit of 10,000, but the product is 25,000,000 cells.
  expect(() => read({ t: 'board', grid: { cols: 5000, rows: 5000 } })).toThrow('too large')
  // Each board has 100 × 100 = 10,000 cells, the most that one may have. Four reach the common
  // limit of 40,000 exactly and pass; the fifth makes 50,000.
  const boards = Array(5).fill({ id: 1, kind: { t: 'board', grid: { cols: 100, rows: 100 } } })
  expect(objectList.read(boards.slice(1))).toHaveLength(4)
  expect(() => objectList.read(boards)).toThrow('too large')
  expect(() => read({ t: 'deck', cards: Array(1001).fill('card:2C') })).toThrow()
  expect(() => decodeDoc(JSON.stringify({ objects: Array(1001).fill({ kind: {} }) }), new Map())).toThrow()
})

test('a document comes back as it was stored, without pictures that have no bytes', () => {
  const sheet = { id: 'a1', name: 'sheet.png', width: 800, height: 500, bytes: new Uint8Array([1, 2]) }
  const piece = { id: 'p1', name: 'Events', count: 40, cols: 8, rows: 5, shuffle: true, faceDown: false, dealEach: 0 }
  const doc = {
    ...emptyDoc,
    name: 'Siege',
    assets: [sheet, { ...sheet, id: 'a2' }],
    pieces: [{ ...piece, kind: 'cards', asset: 'a1', back: 'a2', color: 5, icon: 'cards' } as const],
  }
  const stored = JSON.stringify(encodeDoc(doc))
  expect(JSON.parse(stored).bytes).toBeUndefined()
  // Bytes are stored apart from the document and handed in by asset id. There are none for "a2",
  // so that asset disappears while the piece still names it as its back.
  const loaded = decodeDoc(stored, new Map([['a1', sheet.bytes]]))
  expect(loaded).toEqual({ ...doc, assets: [sheet] })

  const cell = (index: number) => ({ bytes: sheet.bytes, cols: 8, rows: 5, index })
  // The number after "#" picks a cell, and an unreadable one counts as cell 0. Without "#" the
  // whole sheet is one picture.
  expect(pieceImage(loaded, 'piece:p1#12')).toEqual(cell(12))
  expect(pieceImage(loaded, 'piece:p1#x')).toEqual(cell(0))
  expect(pieceImage(loaded, 'piece:p1')).toEqual({ bytes: sheet.bytes, cols: 1, rows: 1, index: 0 })
  for (const nothing of ['piece:p1#back', 'piece:p2', 'card:2C']) expect(pieceImage(loaded, nothing)).toBeUndefined()
})

test('dice formulas are rolled, and refused if they are malformed or have too many dice', () => {
  // Includes the extremes: keeping no dice, dropping all three, and 200 dice in two terms.
  const accepted = ['2d20kh1+5', 'd20', '2D20 KH1', '20', '2d6 3', '4d6kh0', '100d6+100d6', '-1d4', '5-2d6', '3d6dh3']
  for (const formula of accepted) expect(parseDiceFormula(formula), formula).toBeDefined()
  // The leading bar makes the first entry an empty formula. 100d6+100d6+1d6 is one die more than
  // the accepted 200.
  const refused = '|2d6d8|2d6+|+|2d|x2d6|0d6|101d6|1d1|1d1001|3d6kh4|3d6dh4|100d6+100d6+1d6|99999999999999999999'
  for (const formula of refused.split('|')) expect(parseDiceFormula(formula), formula).toBeUndefined()

  const dice = [3, 1, 1, 6]
  // `below` counts from 0, so it returns one less than the face wanted.
  const random = { ...seededRandom(1), below: () => (dice.shift() ?? 0) - 1 }
  // Of the two ones only the earlier is dropped, and 10 - (3 + 1 + 6) = 0.
  expect(rollDice(parseDiceFormula('10-4d6dl1') ?? [], random)).toEqual({
    rolls: [3, 1, 1, 6],
    dropped: [false, false, true, false],
    modifier: 10,
    total: 0,
  })
})
