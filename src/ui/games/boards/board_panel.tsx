/** The panel beside a board: whose turn it is, the moves so far, and requests to the opponent such as a draw. */
import UndoIcon from '@mui/icons-material/UndoRounded'
import { type BackgammonView, type ChessView, highestCube } from '../../../games/model/board_views'
import type { BackgammonRequest, ChessRequest } from '../../../games/model/intents'
import { mySeatIndex, type TableView } from '../../../games/model/table_view'
import { backgammonMoves } from '../../../games/rules/backgammon_table'
import { tr } from '../../../l10n/locales'
import { useL } from '../../../l10n/use_l'
import { attempt } from '../../../toolkit/attempt'
import { confirm } from '../../parts/confirmation'
import { AnotherGame } from '../another_game'
import { gameTitleFor } from '../game_title'
import { DieFace } from '../pieces/die_face'
import { sendIntent, type TableProps } from '../table_actions'
import { TableButton } from '../table_button'
import { TakeSeat } from '../take_seat'
import style from './board_panel.module.css'
import { resultText } from './game_result'
import { pgnText } from './pgn'

/**
 * Puts the state of a chess, checkers or backgammon table into words and turns the buttons a
 * person presses into intents. BoardPanel derives the turn and the result from whichever game the
 * view holds, then adds the parts that suit it: chess has moves, draw offers and its own buttons,
 * backgammon has buttons for the dice and the cube. The parts keep no state of their own, so after
 * a request they change only when a new view arrives. Where a request isn't possible, a button
 * gets false in place of its handler.
 */
const resultOf = ({ chess, checkers, backgammon }: TableView) => (chess ?? checkers ?? backgammon)?.result

/** The seat whose turn it is; undefined once the game is over. */
const seatToMove = (view: TableView) => {
  // Whoever has white can sit in either seat, so the colour to move must be translated into a
  // seat: with `chess.white` at 1 and White to move, the answer is 1. The result is checked first,
  // because the flags for the side to move say nothing about whether the game has ended.
  const { chess, checkers, backgammon } = view
  if (resultOf(view)) return undefined
  if (chess) return chess.whiteToMove ? chess.white : chess.black
  // Checkers keeps the flag for Black, the other way round from the other two games.
  if (checkers) return checkers.blackToMove ? checkers.black : checkers.white
  return backgammon && (backgammon.whiteToMove ? backgammon.white : backgammon.black)
}

/**
 * The line about the turn is left out if the seat to move is empty. Watchers have no seat index,
 * so it names the player to them instead of saying that it is their turn. The hint that no move is
 * possible is worked out here by running the backgammon rules on the rolled dice.
 */
export const BoardPanel = (props: TableProps) => {
  const { view } = props
  const { chess, backgammon, watchers, seats } = view
  const l = useL()
  const turn = seatToMove(view)
  const result = resultOf(view)
  // Compared with undefined, since seat 0 is a valid turn and a plain truth test would lose it.
  const playerToMove = turn === undefined ? undefined : seats[turn]
  // Parts that don't apply come out as undefined or false and are filtered away, so that no stray
  // separator appears when the rest is joined.
  const notes = [
    chess && l.boardTimeControl({ minutes: chess.minutes, seconds: chess.increment }),
    watchers.length > 0 && l.gameWatching(watchers.length),
  ].filter(Boolean)
  return (
    <section className={style.panel} data-key="board-panel">
      {/* first, because phones show only the top of the panel below the board */}
      {chess?.drawOffered && <DrawOffer {...props} offeredBy={chess.drawOfferedBy} />}
      <h2 className={style.title}>{chess ? l.boardMoves : gameTitleFor(l, view.kind, view.name)}</h2>
      {playerToMove && (
        <p role="status" data-key="board-turn" className={style.turn}>
          {turn === mySeatIndex(view) ? l.gameYourTurn : l.gameTurnOf(playerToMove.name)}
        </p>
      )}
      {result && <p className={style.turn}>{resultText(l, result)}</p>}
      {backgammon?.rolled && !result && backgammonMoves(backgammon, backgammon.dice).length === 0 && (
        <p role="status">{l.backgammonNoMove}</p>
      )}
      {!seats.every(Boolean) && <p role="status">{l.gameNeedsPlayer}</p>}
      <AnotherGame {...props} />
      <TakeSeat {...props} />
      {chess?.check && !chess.result && <p className={style.check}>{l.boardCheck}</p>}
      {chess && <Moves {...chess} />}
      {chess && <ChessButtons {...props} chess={chess} />}
      {backgammon && <BackgammonButtons {...props} backgammon={backgammon} />}
      {notes.length > 0 && <p className={style.note}>{notes.join(' · ')}</p>}
    </section>
  )
}

/** On small phones the panel is below the visible part of the table. */
const scrollIntoView = (offer: HTMLElement | null) => offer?.scrollIntoView({ block: 'nearest' })

/** An offered draw. Everybody sees it, but only the other player can answer. */
const DrawOffer = ({ view, actions, offeredBy }: TableProps & { readonly offeredBy: number }) => {
  const l = useL()
  const mySeat = mySeatIndex(view)
  // Returns a handler instead of sending at once, because it is called while the buttons are being
  // drawn.
  const answer = (request: ChessRequest) => () => sendIntent(actions, view, { t: 'chessask', request })
  return (
    <div ref={scrollIntoView} className={style.offer}>
      <span role="status">{l.boardDrawOffered(view.seats[offeredBy]?.name ?? '')}</span>
      {mySeat !== undefined && mySeat !== offeredBy && (
        <>
          <TableButton name="draw-accept" label={l.boardAccept} onPress={answer('acceptDraw')} />
          <TableButton name="draw-decline" label={l.boardDecline} onPress={answer('declineDraw')} />
        </>
      )}
    </div>
  )
}

/** Scrolls to the newest move. */
const showEnd = (list: HTMLElement | null) => list?.scrollTo({ top: list.scrollHeight })

/**
 * Pairs the moves into numbered lines: the even places open a line and bring the following move
 * along. Of three moves, places 0 and 1 share the first line and place 2 stands alone in the
 * second. The key on the list is the number of moves, so each new move mounts a new list and React
 * calls `showEnd` again; with a constant key that ref would run only once and the list wouldn't
 * follow the game.
 */
const Moves = ({ san, result, whiteToMove }: ChessView) => (
  <ol key={san.length} ref={showEnd} className={style.moves}>
    {san.flatMap((move, at) =>
      at % 2 === 0
        ? [
            // biome-ignore lint/suspicious/noArrayIndexKey: a move is its place in the game
            <li key={at}>
              <span>{move}</span>
              <span>{san[at + 1]}</span>
            </li>,
          ]
        : [],
    )}
    {/* White's next move begins a new line */}
    {whiteToMove && !result && <li className={style.coming}>…</li>}
  </ol>
)

const copyPgn = ({ view, actions }: TableProps, chess: ChessView) =>
  attempt(async () => {
    // An empty seat has no name to give, so the record gets a question mark.
    const nameAt = (seat: number) => view.seats[seat]?.name ?? '?'
    await navigator.clipboard.writeText(pgnText(chess, { white: nameAt(chess.white), black: nameAt(chess.black) }))
    // Said only after the clipboard has accepted the text. It uses `tr`, since hooks such as
    // `useL` can't be called outside a component.
    actions.say(tr.chessPgnCopied)
  })

const ChessButtons = ({ chess, ...props }: TableProps & { readonly chess: ChessView }) => {
  const l = useL()
  const { view, actions } = props
  // Requests need somebody to answer them, so both seats must be taken, the person must sit in
  // one, and the game must still be open. Copying the record isn't tied to this and works for
  // watchers too.
  const mayAsk = mySeatIndex(view) !== undefined && view.seats.every(Boolean) && !chess.result
  const ask = (request: ChessRequest) => () => sendIntent(actions, view, { t: 'chessask', request })
  const resign = async () => {
    // `ask` only builds a handler, hence the second pair of brackets that calls it. Without a yes,
    // nothing is sent.
    if (await confirm({ title: l.boardResignConfirm, yes: l.boardResign, danger: true })) ask('resign')()
  }
  return (
    <div className={style.buttons}>
      <TableButton
        name="chess-draw"
        label={`½ ${l.boardOfferDraw}`}
        onPress={mayAsk && !chess.drawOffered && ask('offerDraw')}
      />
      <TableButton name="chess-resign" label={l.boardResign} danger onPress={mayAsk && resign} />
      {/* only practice games allow taking moves back */}
      {chess.takesBack && (
        <TableButton
          name="chess-undo"
          label={l.boardAskUndo}
          icon={<UndoIcon />}
          onPress={mayAsk && chess.san.length > 0 && ask('askUndo')}
        />
      )}
      <TableButton name="chess-pgn" label={l.chessPgn} onPress={() => copyPgn(props, chess)} />
    </div>
  )
}

const BackgammonButtons = ({ view, actions, backgammon }: TableProps & { readonly backgammon: BackgammonView }) => {
  const l = useL()
  // Must come before the cube is read below, as it is the default for a cube without an owner. For
  // such a cube the comparison in `mayDouble` then holds.
  const seat = mySeatIndex(view)
  // while nobody owns the cube, both players may double
  const { rolled, cube, cubeOwner = seat } = backgammon
  // The test for undefined matters: after the end `seatToMove` is undefined as well, and would
  // otherwise equal the missing seat of a watcher.
  const mayRoll = seat !== undefined && seatToMove(view) === seat && !rolled
  const ask = (request: BackgammonRequest) => () => sendIntent(actions, view, { t: 'bgask', request })
  // Builds on `mayRoll`, so doubling is possible only on one's own turn and before the roll. If
  // seat 1 owns a cube at 2, seat 0 may roll but not double.
  const mayDouble = mayRoll && cube < highestCube && cubeOwner === seat
  return (
    <div className={style.buttons}>
      <TableButton
        name="bg-roll"
        label={l.backgammonRoll}
        icon={
          <span aria-hidden="true">
            <DieFace sides={6} value={5} size={16} />
          </span>
        }
        onPress={mayRoll && ask('roll')}
      />
      <TableButton name="bg-double" label={l.backgammonDouble} onPress={mayDouble && ask('double')} />
    </div>
  )
}
