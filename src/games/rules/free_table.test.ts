/*
 * Exercises the free tables through what each slot is shown: dealing, moving cards between deck,
 * table and hands, saving and loading, dice, and games from the builder. The same object can look
 * different to two viewers, so most checks name the slot that looks. Hidden cards still count, as
 * undefined entries, which lets the tests follow cards by adding up the sizes of decks and hands.
 */
import { expect, test } from 'vitest'
import { openTestTable, testTableSetting } from '../../../tests/test_table'
import { type BuilderDoc, emptyDoc } from '../model/documents'
import type { GameKind } from '../model/games'
import type { GameIntent } from '../model/intents'
import { type Kind, type Obj, tokenColor } from '../model/objects'
import { backOf, objectAt } from './free_table'
import { makeTable } from './tables'

const open = (kind: GameKind, doc?: BuilderDoc) => {
  // The third seat stays empty, so that a later guest can take it.
  const trial = openTestTable(kind, ['Ann', 'Bo', undefined], { doc })
  const kindOf = (id: number, slot = 1) => trial.view(slot).objects.get(id)?.kind
  const objects = () => [...trial.view().objects.values()]
  return { ...trial, kindOf, objects }
}

const hidden = (count: number) => Array(count).fill(undefined)

// ids of objects: 1 is the deck, 100 is Ann's hand, 101 is Bo's
test('crazy eights deals five cards to each player, who alone sees them', () => {
  const { table, kindOf, act } = open('crazyEights')
  // 52 cards less two hands of five and the one turned up leave 41.
  expect(kindOf(1)).toMatchObject({ t: 'deck', cards: hidden(41) })
  expect(kindOf(2)).toMatchObject({ t: 'card', up: true, face: expect.stringMatching(/^card:..$/) })
  const mine = kindOf(100)
  expect(mine).toMatchObject({ cards: Array(5).fill(expect.stringMatching(/^card:/)) })
  for (const stranger of [2, 9]) expect(kindOf(100, stranger)).toMatchObject({ cards: hidden(5) })
  // The hand has indexes 0 to 4, so 5 is the first one past its end.
  expect(() => act({ t: 'play', index: 5, x: 0, y: 0, up: true })).toThrow('no such card')
  expect(() => act({ t: 'draw', deck: 1, n: 1 }, 9)).toThrow('take a seat first')
  expect(() => act({ t: 'lock', id: 100, locked: false })).toThrow('no such entry')

  // the cards of a player who leaves go back into the deck; whoever takes the seat is dealt new ones, but nobody is dealt cards
  // a second time by coming back
  table.leave(1)
  // Ann's five cards make it 46. The guest in slot 5 is then dealt five, which brings the deck
  // back to 41, and it stays there when Ann returns to the third seat with an empty hand.
  expect(kindOf(1)).toMatchObject({ cards: hidden(46) })
  table.join({ slot: 5, account: '5', name: '' })
  expect(kindOf(100, 5)).toMatchObject({ cards: Array(5).fill(expect.stringMatching(/^card:/)) })
  table.join({ slot: 1, account: '1', name: '' })
  expect(kindOf(102)).toMatchObject({ cards: [] })
  expect(kindOf(1)).toMatchObject({ cards: hidden(41) })
})

test('a card goes from the deck to the table, into a hand, back to the table and onto the deck', () => {
  const { kindOf, act, objects } = open('freeCards')
  const last = () => objects().at(-1) as Obj
  act({ t: 'take', deck: 1, x: 10, y: 20, up: true })
  expect(last()).toMatchObject({ id: 2, x: 10, y: 20, z: 2, kind: { up: true } })
  // The face has to be read now: once the card is turned over, even the player who took it sees
  // undefined.
  const face = (last().kind as Extract<Kind, { t: 'card' }>).face
  act({ t: 'flip', id: 2 })
  expect(last().kind).toEqual({ t: 'card', face: undefined, back: 'card:back', up: false })
  act({ t: 'tohand', card: 2 })
  expect(kindOf(100)).toMatchObject({ cards: [face] })
  act({ t: 'play', index: 0, x: 300, y: 300, up: true })
  // A card loses its id when it enters a hand. Played again, it is a new object with the same
  // face.
  expect(last()).toMatchObject({ id: 3, kind: { face } })
  act({ t: 'move', id: 3, x: 490, y: 240, done: true })
  expect(last().id).toBe(3)
  // This position is close enough to the deck for the card to join it, while the one before was
  // not. The deck is then complete again, as the 51 hidden cards and one visible card below show.
  act({ t: 'move', id: 3, x: 431, y: 201, done: true })
  expect(last().id).not.toBe(3)
  act({ t: 'flip', id: 1 })
  // A deck that is turned up shows just its top card, which is the last in the list.
  expect(kindOf(1)).toMatchObject({ up: true, cards: [...hidden(51), expect.any(String)] })
  act({ t: 'draw', deck: 1, n: 1 })
  expect(kindOf(100)).toMatchObject({ cards: [expect.any(String)] })
})

test('loading a saved game reveals no hidden cards of the original table', () => {
  const { table, kindOf, act, objects } = open('freeCards')
  act({ t: 'take', deck: 1, x: 10, y: 20, up: true })
  act({ t: 'flip', id: 2 })
  // The players draw in turn until each has five. With the card on the table gone as well, 41
  // remain in the deck.
  for (let card = 0; card < 5; card++) for (const slot of [1, 2]) act({ t: 'draw', deck: 1, n: 1 }, slot)
  const bosCards = kindOf(101, 2)
  // Going through JSON text leaves only what a file can hold.
  const saved = JSON.parse(JSON.stringify(table.saveForFile()))
  const load = (...slots: number[]) => {
    const again = makeTable(testTableSetting('freeCards', Array(table.seats.length)))
    again.reopen(saved)
    // Everyone counts as gone after loading, so the slots given here decide who is back when play
    // goes on.
    again.markAllGone()
    for (const slot of slots) again.join({ slot, account: `${slot}`, name: '' })
    const play = (intent: GameIntent) => again.act(1, intent, again.viewFor(1).seq)
    // `seat` selects the hand and `slot` the viewer; they differ by one for Ann and Bo.
    const hand = (seat: number, slot: number) => {
      const kind = again.viewFor(slot).objects.get(100 + seat)?.kind
      return kind?.t === 'hand' ? kind.cards : []
    }
    return { again, play, hand }
  }

  // if everybody is back, the game goes on as it was saved
  const together = load(1, 2)
  together.play({ t: 'draw', deck: 1, n: 1 })
  expect({ ...bosCards, cards: together.hand(1, 2) }).toEqual(bosCards)

  // Ann could draw the whole deck while Bo is away, and would know his cards from those that are missing: so they were mixed
  // first
  const alone = load(1)
  for (let card = 0; card < 41; card++) alone.play({ t: 'draw', deck: 1, n: 1 })
  alone.play({ t: 'tohand', card: 2 })
  alone.again.join({ slot: 2, account: '2', name: '' })
  // Five cards of her own, 41 from the deck and the one from the table make 47. With Bo's five
  // that is the whole pack, so mixing has neither lost nor doubled a card.
  expect(alone.hand(0, 1)).toHaveLength(47)
  expect(alone.hand(1, 2)).toHaveLength(5)
  expect({ ...bosCards, cards: alone.hand(1, 2) }).not.toEqual(bosCards)

  // if a third player is back, who knows the table, Bo finds his own cards when he comes later
  table.join({ slot: 3, account: '3', name: '' })
  act({ t: 'draw', deck: 1, n: 1 }, 3)
  const ofThree = makeTable(testTableSetting('freeCards', Array(table.seats.length)))
  ofThree.reopen(JSON.parse(JSON.stringify(table.saveForFile())))
  ofThree.markAllGone()
  for (const slot of [1, 3]) ofThree.join({ slot, account: `${slot}`, name: '' })
  ofThree.act(1, { t: 'draw', deck: 1, n: 1 }, ofThree.viewFor(1).seq)
  ofThree.join({ slot: 2, account: '2', name: '' })
  expect(ofThree.viewFor(2).objects.get(101)?.kind).toEqual(bosCards)

  // the cards of a player who doesn't come back don't lie together in the deck
  const without = load(1)
  without.again.leave(2)
  without.play({ t: 'flip', id: 1 })
  for (let card = 0; card < 5; card++) without.play({ t: 'draw', deck: 1, n: 1 })
  // The first five cards are Ann's old ones. Drawing takes cards from the end, so Bo's hand would
  // come out backwards if it lay on top as one block; reversing the new cards would reveal that.
  expect({ ...bosCards, cards: without.hand(0, 1).slice(5).toReversed() }).not.toEqual(bosCards)
  // The original table still has its deck, one card and three hands, untouched by the games loaded
  // from its file.
  expect(objects()).toHaveLength(5)
})

test('locked objects don’t move, rotations stay below 360 degrees, dice roll', () => {
  const { kindOf, act, table } = open('freeDice')
  act({ t: 'lock', id: 6, locked: true })
  expect(() => act({ t: 'move', id: 6, x: 0, y: 0, done: true })).toThrow("That move isn't allowed.")
  act({ t: 'rotate', id: 6, rot: -90 })
  // A lock prevents moving but not turning. -90 is stored as 270, and x shows that the refused
  // move had no effect.
  expect(table.viewFor(1).objects.get(6)).toMatchObject({ rot: 270, locked: true, x: 380 })
  act({ t: 'counter', id: 9, value: 4 })
  expect(kindOf(9)).toEqual({ t: 'counter', value: 4, label: 'Score' })
  act({ t: 'roll', id: 6 })
  expect(() => act({ t: 'roll', id: 9 })).toThrow()
})

const piece = { cols: 8, rows: 5, shuffle: true, faceDown: true, dealEach: 2, color: 0, icon: '', name: '' }
const token: Kind = { t: 'token', image: '', size: 40, label: '', color: tokenColor, disc: true }

// The deck has id 101, which belongs to Bo's hand. The highest id in use is 101, and counting on
// past the reserved ones gives 110. The pile zone must follow its deck to that id. The hand in the
// document is left out, so its ace never appears.
test('a game from the builder fills its decks, leaves the ids of hands free, and its zones work', () => {
  const doc: BuilderDoc = {
    ...emptyDoc,
    pieces: [{ ...piece, id: 'p1', kind: 'cards', count: 10 }],
    objects: [
      objectAt(101, 0, 0, 0, { t: 'deck', cards: [], back: 'piece:p1', up: false }),
      objectAt(3, 500, 500, 0, { t: 'zone', w: 100, h: 100, label: '', rule: { t: 'pile', deck: 101 } }),
      objectAt(4, 800, 500, 0, { t: 'zone', w: 100, h: 100, label: '', rule: { t: 'snap', step: 50 } }),
      objectAt(5, 0, 0, 0, token),
      objectAt(100, 0, 0, 0, { t: 'hand', owner: 1, cards: ['card:AS'], shown: true }),
    ],
  }
  const { table, kindOf, act } = open('custom', doc)
  expect(kindOf(101)).toMatchObject({ t: 'hand', cards: hidden(2) })
  // Ten cards less two for each of the two seated players leave 6.
  expect(kindOf(110)).toMatchObject({ back: 'piece:p1#back', cards: hidden(6) })
  expect(kindOf(100)).toMatchObject({ cards: Array(2).fill(expect.stringMatching(/^piece:p1#\d$/)) })
  act({ t: 'play', index: 0, x: 200, y: 200, up: true })
  expect(kindOf(111)).toMatchObject({ t: 'card', back: 'piece:p1#back' })
  // Zones are placed by their centre: this one covers 450 to 550 both ways, so the card falls
  // inside and goes onto the deck.
  act({ t: 'move', id: 111, x: 460, y: 540, done: true })
  expect(kindOf(110)).toMatchObject({ cards: hidden(7) })
  act({ t: 'move', id: 5, x: 770, y: 549, done: true })
  // The zone starts at 750, 450 and has cells of 50, so the token lands in the middle of the cell
  // from 750 to 800 and 500 to 550.
  expect(table.viewFor(1).objects.get(5)).toMatchObject({ x: 775, y: 525 })

  const saved = JSON.parse(JSON.stringify(table.save()))
  const again = makeTable(testTableSetting('custom', Array(table.seats.length), { doc }))
  again.reopen(saved)
  expect(again.viewFor(2)).toEqual(table.viewFor(2))

  const huge = { ...doc, pieces: [{ ...piece, id: 'p1', kind: 'cards' as const, count: 999 }] }
  expect(() => open('custom', huge)).toThrow('too large')
  const decks = Array.from({ length: 900 }, (_, id) =>
    objectAt(id, 0, 0, 0, { t: 'deck', cards: [], back: 'piece:p1', up: false }),
  )
  // 900 decks of 400 cards are 360,000, so the size has to be checked before anything is dealt.
  const endless = { ...piece, id: 'p1', kind: 'cards' as const, count: 400, dealEach: 400 }
  expect(() => open('custom', { ...doc, pieces: [endless], objects: decks })).toThrow('too large')
})

test('a card keeps the back of its own sheet', () => {
  expect([backOf('piece:p1#4'), backOf('card:2C')]).toEqual(['piece:p1#back', 'card:back'])
})
