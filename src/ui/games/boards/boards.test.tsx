import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { startTable } from '../../../../tests/tables'
import { draw, key } from '../../../../tests/views'
import { BackgammonView, CheckersView, ChessView } from '../../../games/model/board_views'
import type { GameController } from '../../../games/model/controller'
import type { TableKey } from '../../../games/model/games'
import type { GameIntent } from '../../../games/model/intents'
import { decodeTableView, type TableView } from '../../../games/model/table_view'
import { BoardTable } from './board_table'

/** Shows a table whose view has these fields. Returns the intents that the person sends. */
const show = (fields: Partial<TableView>) => {
  // The caller gets this same array, so intents sent after `show` has returned still appear in it.
  const sent: GameIntent[] = []
  // The board gets a controller with nothing but `act`, so a test that makes it call another
  // method fails.
  const controller = { act: (_key: TableKey, intent: GameIntent) => sent.push(intent) } as unknown as GameController
  // Slots count from 1 and array positions from 0: Ada has slot 1 and Bob slot 2.
  const seats = ['Ada', 'Bob'].map((name, at) => ({ slot: at + 1, account: name, name }))
  // `fields` is spread last, so a test can replace the seats and `you` as well as the decoded
  // defaults.
  const view = { ...decodeTableView({ community: '', channel: '' }, '{}', 'parlour'), seats, you: 1, ...fields }
  draw(
    <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>
      <BoardTable view={view} actions={{ controller, leave: async () => {}, say: () => {} }} />
    </div>,
  )
  return sent
}

test('chess is played by clicks and given up after a question', async () => {
  const { view } = await startTable('chess')
  await key('sq-e2').click()
  await expect.element(key('sq-e4')).toHaveAccessibleName('e4, empty, a move')
  await key('sq-e4').click()
  // Two half-moves are e4 and the opponent's answer. Waiting for both makes it the person's turn
  // again before the buttons are checked.
  await expect.poll(() => view()?.chess?.san.length).toBe(2)
  await expect.element(key('board-turn')).toHaveTextContent('Your turn')
  await expect.element(key('chess-undo')).toBeEnabled()
  await key('chess-resign').click()
  await key('confirm-yes').click()
  // The person moved first and so plays White; giving up makes it 0-1.
  await expect.element(key('game-result')).toHaveTextContent('Black wins · 0-1')
  await expect.element(key('chess-draw')).toBeDisabled()
})

// `answers` is how many accept buttons there are. Slot 3 belongs to neither seat, which makes that
// person a spectator.
test.each([
  { who: 'whoever offers a draw', you: 1, answers: 0 },
  { who: 'their opponent', you: 2, answers: 1 },
  { who: 'somebody who watches', you: 3, answers: 0 },
])('$who sees that it is offered', async ({ you, answers }) => {
  // `drawOfferedBy` counts seats from 0 but `you` counts slots from 1, so 0 is Ada, who has slot
  // 1.
  show({ you, chess: ChessView.read({ drawOffered: true, drawOfferedBy: 0 }) })
  await expect.element(key('board-panel')).toHaveTextContent('Ada offers a draw.')
  // This looks once and doesn't retry, so it has to come after the awaited text, when the panel is
  // drawn.
  expect(key('draw-accept').elements()).toHaveLength(answers)
  await expect.element(key('chess-draw')).toBeDisabled()
})

test('after mate the result can be closed, nobody is in check any more, and another game can begin', async () => {
  // Check and a result are both set, to see that the result wins over the word for check.
  const sent = show({ kind: 'chess', over: true, chess: ChessView.read({ check: true, result: '1-0' }) })
  await key('game-result-close').click()
  await expect.element(key('game-result')).not.toBeInTheDocument()
  await expect.element(key('board-panel')).toHaveTextContent('White wins · 1-0')
  await expect.element(key('board-panel')).not.toHaveTextContent('Check')
  await key('table-again').click()
  expect(sent).toEqual([{ t: 'again' }])
})

test('Black chooses what a pawn becomes, on a board that is turned towards them', async () => {
  // d1 is on the last row for a black pawn, so moving there asks for a piece.
  const chess = { board: { e2: 'p', e1: 'K' }, legal: { e2: ['d1', 'e3'] }, whiteToMove: false }
  const sent = show({ you: 2, chess: ChessView.read(chess) })
  // this table doesn't allow taking moves back, so it has no button for that
  await expect.element(key('chess-undo')).not.toBeInTheDocument()
  // Square labels start with a name and a comma, as in "e4, empty", which keeps other buttons out
  // of the list.
  const squares = page.getByRole('button', { name: /^[a-h][1-8], / })
  await expect.element(squares.first()).toHaveAttribute('data-key', 'sq-h1')
  await key('sq-e2').click()
  await key('sq-d1').click()
  await userEvent.keyboard('{Escape}')
  expect(sent).toEqual([])
  // Cancelling sent nothing and left e2 selected, so d1 can be pressed again without selecting the
  // pawn anew.
  await key('sq-d1').click()
  await key('promote-n').click()
  expect(sent).toEqual([{ t: 'chess', from: 'e2', to: 'd1', promotion: 'n' }])
})

test('a capture of two checkers is entered square by square, with the keyboard too', async () => {
  const checkers = { pieces: { 42: 'b', 33: 'w', 17: 'w' }, legal: [[42, 24, 10]] }
  const sent = show({ kind: 'checkers', checkers: CheckersView.read(checkers) })
  await key('ck-42').click()
  await key('ck-24').click()
  // 42 and 24 are just the beginning of the legal path, so the board waits for the last square.
  expect(sent).toEqual([])
  await expect.element(key('ck-10')).toHaveAccessibleName('Square 6, empty, a move')
  // The focus is on 24. Up tries 16, which is a light square without a button, and then takes 17;
  // from there 9 is light too, so it reaches 10.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{Enter}')
  expect(sent).toEqual([{ t: 'checkers', path: [42, 24, 10] }])
})

test('checkers on the bar come in first, the last ones leave the board', async () => {
  const backgammon = {
    points: [1],
    barBlack: 1,
    legal: [
      [24, 3],
      [0, -1],
    ],
    rolled: true,
    dice: [4],
  }
  const sent = show({ kind: 'backgammon', backgammon: BackgammonView.read(backgammon) })
  // The bar is sent as 24 and leaving the board as -1, the same numbers as in the legal moves.
  await key('bar-black').click()
  await key('pt-3').click()
  await key('pt-0').click()
  await key('bg-off').click()
  expect(sent).toEqual([
    { t: 'bgmove', from: 24, to: 3 },
    { t: 'bgmove', from: 0, to: -1 },
  ])
})

test.each(['checkers', 'backgammon'])('in %s the opponent moves after the person', async (game) => {
  const { view } = await startTable(game)
  if (game === 'backgammon') await key('bg-roll').click()
  // In checkers there is no backgammon view, so the value is undefined and this passes at once.
  await expect.poll(() => view()?.backgammon?.rolled).not.toBe(false)
  // in backgammon two equal dice give four moves
  for (let moves = 0; moves < 4; moves++) {
    // The view is read anew for each move, since the legal moves change after every one.
    const { checkers, backgammon } = view() ?? {}
    const path = checkers?.legal[0] ?? backgammon?.legal[0]
    if (!path) break
    for (const place of path) await key(`${checkers ? 'ck' : 'pt'}-${place}`).click()
    // One path in checkers is the whole turn.
    if (checkers) break
  }
  // The person is Black in checkers and White in backgammon. Comparing with false keeps the game
  // that isn't there, whose value is undefined, from counting as the opponent's turn.
  const isOpponentsTurn = () => view()?.checkers?.blackToMove === false || view()?.backgammon?.whiteToMove === false
  // The opponent's turn has to be seen first; otherwise the next line could pass before the
  // person's move has arrived.
  await expect.poll(isOpponentsTurn).toBe(true)
  await expect.poll(isOpponentsTurn).toBe(false)
})
