/** The games that `FakeGames` starts with. */
import { type BuilderDoc, type BuilderPiece, emptyDoc } from '../model/documents'
import type { GameInfo } from '../model/games'
import { tokenColor } from '../model/objects'
import { objectAt } from '../rules/free_table'

/**
 * `FakeGames` finds Castle Siege's document by the id used here, so it has to equal
 * `castleSiege.id`. Half True has no document and is played with Castle Siege's.
 */
export const sampleGames: readonly GameInfo[] = [
  {
    id: 'ember-vale',
    name: 'Ember Vale campaign',
    kind: 'dnd',
    category: 'rpg',
    minPlayers: 2,
    maxPlayers: 6,
    bytes: 39_845_888,
    mine: false,
    icon: 'dragon',
  },
  {
    id: 'castle-siege',
    name: 'Castle Siege',
    kind: 'custom',
    category: 'board',
    minPlayers: 2,
    maxPlayers: 4,
    bytes: 6_500_000,
    mine: true,
    icon: 'castle',
  },
  {
    id: 'half-true',
    name: 'Half True',
    kind: 'custom',
    category: 'cards',
    minPlayers: 2,
    maxPlayers: 8,
    bytes: 2_097_152,
    sharedBy: 'Jonas',
    mine: false,
    icon: 'puzzle',
  },
]

/**
 * Fills in what the sample pieces share. A single picture counts as a sheet of one column and one
 * row; the event cards override both after the call.
 */
const piece = (
  id: string,
  kind: BuilderPiece['kind'],
  name: string,
  count: number,
  color: number,
  icon: string,
): BuilderPiece => ({
  id,
  kind,
  name,
  count,
  color,
  icon,
  cols: 1,
  rows: 1,
  shuffle: true,
  faceDown: true,
  dealEach: 0,
})

/**
 * Four tokens in a row with consecutive ids: 10 and 330 give ids 10 to 13 at x 330, 400, 470 and
 * 540. First ids must be at least four apart, or two objects would share an id.
 */
const tokens = (firstId: number, firstX: number, y: number, image: string) =>
  [0, 1, 2, 3].map((at) =>
    objectAt(firstId + at, firstX + 70 * at, y, 3, {
      t: 'token',
      image,
      size: 48,
      label: '',
      color: tokenColor,
      disc: true,
    }),
  )

/** The id of the deck whose cards are discarded into the zone. */
const eventDeckId = 2

/**
 * Objects refer to pieces by `piece:` and the piece's id, so both have to change together. The
 * event sheet's 8 columns and 5 rows hold its 40 cards; the deck's own list is empty here, and the
 * table fills it to 40. The board's 560 is 7 cells of 80.
 */
export const castleSiege: BuilderDoc = {
  ...emptyDoc,
  id: 'castle-siege',
  name: 'Castle Siege',
  bytes: 6_500_000,
  pieces: [
    piece('board', 'board', 'Castle board', 1, 0xff6b5636, 'board'),
    { ...piece('events', 'cards', 'Event cards', 40, 0xff2f4a63, 'cards'), cols: 8, rows: 5, back: 'event-back.png' },
    piece('knight', 'token', 'Knight', 8, 0xff4e6b3a, 'shield'),
    piece('raider', 'token', 'Raider', 8, 0xff7a3434, 'swords'),
    piece('d6', 'die', 'D6', 2, 0xff3a3f48, 'die'),
    piece('gold', 'chips', 'Gold coins', 1, 0xff6b5a2a, 'coins'),
  ],
  // the numbers are each object's id, x, y and z
  objects: [
    objectAt(1, 320, 320, 0, {
      t: 'board',
      image: 'piece:board',
      w: 560,
      h: 560,
      grid: { hex: false, cell: 80, cols: 7, rows: 7 },
    }),
    objectAt(eventDeckId, 680, 100, 2, { t: 'deck', cards: [], back: 'piece:events', up: false }),
    objectAt(3, 760, 272, 1, {
      t: 'zone',
      w: 200,
      h: 145,
      rule: { t: 'pile', deck: eventDeckId },
      label: 'Discard zone',
    }),
    ...tokens(10, 330, 70, 'piece:raider'),
    ...tokens(20, 66, 530, 'piece:knight'),
  ],
  seats: [
    { x: 120, y: 700, color: 0xff3ddc97 },
    { x: 220, y: 700, color: 0xff6c9cff },
    { x: 320, y: 700, color: 0xffffb86b },
    { x: 420, y: 700, color: 0xffff79c6 },
  ],
}
