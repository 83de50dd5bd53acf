/**
 * The base class for the tables of all games. It knows who sits, who watches and who has gone, numbers the changes, and runs
 * what happens at a certain time, such as the end of a turn. The program that runs the table passes it people and their
 * intents, and gets a view for each person. The subclasses know the rules, and leave out of a view what the person may not see.
 *
 * "Gone" are people whose device isn't connected any more, though they haven't left the table.
 */
import { CoreError } from '../../core_bridge/native_core'
import type { BuilderDoc } from '../model/documents'
import type { GameKind, TableKey } from '../model/games'
import { type GameIntent, moveNotAllowed } from '../model/intents'
import { type Form, list, optional, shape, whole } from '../model/json'
import type { Random } from '../model/random'
import { Player, type TableView } from '../model/table_view'

export interface TableSetting {
  readonly key: TableKey
  readonly kind: GameKind
  readonly name: string
  /** Slot of the person who started the table. */
  readonly host: number
  /** One entry for each seat; undefined if it is empty. */
  readonly seats: readonly (Player | undefined)[]
  readonly encrypted: boolean
  /** The game is played against simulated players: moves can be taken back, and no clock ends it. */
  readonly practice: boolean
  readonly random: Random
  /** The document that a custom table is set up from. */
  readonly doc?: BuilderDoc
  /** Called after every change, when it is complete. */
  changed(): void
}

/** Something that a table does at a certain time, unless a change comes first. */
export interface Step {
  /** By the table's own clock, `GameTable.now`. */
  readonly at: number
  run(): void
}

/** The members of a view that depend on the game. */
type GameView = Partial<Pick<TableView, 'objects' | 'poker' | 'chess' | 'checkers' | 'backgammon' | 'dnd'>>

const noObjects: TableView['objects'] = new Map()

const Saved = shape({
  seats: list(optional(Player)),
  gone: list(whole()),
  seq: whole(),
  time: whole(),
  game: { read: (value: unknown) => value, write: (value: unknown) => value },
})

export abstract class GameTable<State = unknown> {
  #seats: readonly (Player | undefined)[]
  /** Slots of players who have gone. They keep their seat until somebody else needs it. */
  #gone: readonly number[] = []
  #watchers: readonly Player[] = []
  #seq = 0
  /** `seq` of the last move in the game itself. People who come and go don't count, nor do requests such as an offered draw. */
  #lastMoveSeq = 0
  #startedAt = performance.now()
  #startDate = Date.now()
  /** Undefined while the table's clock runs. */
  #stoppedAt: number | undefined
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(protected readonly setting: TableSetting) {
    this.#seats = setting.seats
  }

  /**
   * The whole state of the game, without the seats. The table can be saved at any moment, so no part of it may be kept
   * elsewhere.
   */
  protected abstract state: State
  protected abstract readonly stateForm: Form<State>

  /** Whether a state from a file fits together, for example has all seats. Screens couldn't show it otherwise. */
  protected isValidState(_state: State) {
    return true
  }

  /** The state for a file that people can keep. It must not reveal what is still hidden at this table. */
  protected get stateForFile() {
    return this.state
  }

  /**
   * Does what the player in that seat asks for. If that isn't allowed, throws a text of the error catalogue and changes
   * nothing. `seenSeq` is the `seq` of the view that the player acted on.
   */
  protected abstract play(seat: number, intent: GameIntent, seenSeq: number): void

  /** The game as the player in that seat may see it. For people who only watch, `seat` is undefined. */
  protected abstract gameView(seat: number | undefined): GameView

  /** Compared before and after each intent. If it has changed, moves that were meant for the earlier view are refused. */
  protected get situation(): unknown {
    return this.state
  }

  /** Sets up a new table. Its first players already have their seats. */
  protected begin() {}
  /** Asked for after every change. */
  protected nextStep(): Step | undefined {
    return undefined
  }
  /** Whether the game has ended and another one can start at this table. */
  protected get isOver() {
    return false
  }
  /** Sets the table up for another game. */
  protected beginAgain() {}
  protected seatTaken(_seat: number, _player: Player) {}
  protected seatLeft(_seat: number, _player: Player) {}
  /** Called after somebody has come, gone or come back. */
  protected peopleChanged() {}

  get seats() {
    return this.#seats
  }

  get watchers() {
    return this.#watchers
  }

  /** The players who have a seat and haven't gone. */
  get playing() {
    return this.#seats.flatMap((player) => (player && !this.#gone.includes(player.slot) ? player : []))
  }

  protected isThere(seat: number) {
    return this.playing.some(({ slot }) => slot === this.#seats[seat]?.slot)
  }

  /**
   * The table's clock: milliseconds since it was set up, without the time in which it wasn't running. All times in `state` are
   * of this clock.
   */
  protected get now() {
    return Math.round((this.#stoppedAt ?? performance.now()) - this.#startedAt)
  }

  /** Converts a time of the table's clock for a view. */
  protected dateOf(time: number) {
    return this.#startDate + time
  }

  open() {
    this.begin()
    this.#scheduleNext()
  }

  save() {
    return this.#encoded(this.state)
  }

  /** All players are saved as gone, so that a loaded game doesn't go on before somebody is back. */
  saveForFile() {
    return this.#encoded(this.stateForFile, this.#sitting)
  }

  get #sitting() {
    return this.#seats.flatMap((player) => player?.slot ?? [])
  }

  #encoded(state: State, gone = this.#gone): unknown {
    return Saved.write({
      seats: this.#seats,
      gone,
      seq: this.#seq,
      time: this.now,
      game: this.stateForm.write(state),
    })
  }

  /** Continues a saved table. */
  reopen(saved: unknown) {
    const { seats, gone, seq, time, game } = Saved.read(saved)
    const state = this.stateForm.read(game)
    if (seats.length !== this.#seats.length || !this.isValidState(state)) throw new CoreError('bad file reference')
    this.state = state
    this.#seats = seats
    this.#gone = gone
    this.#seq = seq
    this.#lastMoveSeq = seq
    this.#startedAt = performance.now() - time
    this.#startDate = Date.now() - time
    this.#scheduleNext()
  }

  /** Stops the timer, so that nothing happens by itself any more. */
  close() {
    clearTimeout(this.#timer)
  }

  /** Stops the table's clock while others can't reach the table: nobody may lose a turn by that. */
  stopClock() {
    if (this.#stoppedAt !== undefined) return
    this.#stoppedAt = performance.now()
    clearTimeout(this.#timer)
  }

  continueClock() {
    if (this.#stoppedAt === undefined) return
    const stoppedMs = Math.round(performance.now() - this.#stoppedAt)
    this.#stoppedAt = undefined
    this.#startedAt += stoppedMs
    this.#startDate += stoppedMs
    this.#publish()
  }

  seatOf(slot: number) {
    const seat = this.#seats.findIndex((player) => player?.slot === slot)
    return seat < 0 ? undefined : seat
  }

  /**
   * A player who has a seat gets it back. Others get the first empty one, or else that of a player who has gone. If there is
   * neither, or if they are only `watching`, they get no seat.
   */
  join(player: Player, { watching = false } = {}) {
    if (this.seatOf(player.slot) !== undefined) return this.#markBack(player.slot)
    this.#watchers = this.#watchers.filter(({ slot }) => slot !== player.slot)
    const empty = this.#seats.indexOf(undefined)
    const seat = empty < 0 ? this.#seats.findIndex((_, at) => !this.isThere(at)) : empty
    if (watching || seat < 0) this.#watchers = [...this.#watchers, player]
    else {
      this.#freeSeat(seat)
      this.#seats = this.#seats.with(seat, player)
      this.seatTaken(seat, player)
    }
    this.#publishPeople()
  }

  leave(slot: number) {
    this.#watchers = this.#watchers.filter((watcher) => watcher.slot !== slot)
    const seat = this.seatOf(slot)
    if (seat !== undefined) this.#freeSeat(seat)
    this.#publishPeople()
  }

  /** The game goes on without this person. */
  markGone(slot: number) {
    if (this.seatOf(slot) === undefined) return this.leave(slot)
    if (this.#gone.includes(slot)) return
    this.#gone = [...this.#gone, slot]
    this.#publishPeople()
  }

  /**
   * Called after the table was loaded from a file. Players keep their seats, and the game goes on without those who haven't
   * come yet.
   */
  markAllGone() {
    this.#gone = this.#sitting
    this.#publishPeople()
  }

  #markBack(slot: number) {
    if (!this.#gone.includes(slot)) return
    this.#gone = this.#gone.filter((other) => other !== slot)
    this.#publishPeople()
  }

  #freeSeat(seat: number) {
    const player = this.#seats[seat]
    if (!player) return
    this.#seats = this.#seats.with(seat, undefined)
    this.#gone = this.#gone.filter((slot) => slot !== player.slot)
    this.seatLeft(seat, player)
  }

  /** `seenSeq` is the `seq` of the view that the person acted on. Throws if the table refuses. */
  act(slot: number, intent: GameIntent, seenSeq: number) {
    const seat = this.seatOf(slot)
    if (seat === undefined) throw new CoreError('take a seat first')
    this.#markBack(slot)
    const { situation } = this
    if (intent.t !== 'again') this.play(seat, intent, seenSeq)
    else if (this.#canBeginAgain) this.beginAgain()
    else if (seenSeq < this.#lastMoveSeq)
      return // another player has just started the next game
    else throw new CoreError(moveNotAllowed)
    if (this.situation === situation) this.#publish()
    else this.#publishMove()
  }

  /** Against simulated players there is no second game at the same table. */
  get #canBeginAgain() {
    return this.isOver && !this.setting.practice
  }

  /** The players swap seats, so that the other one begins the next game. */
  protected changeSides() {
    this.#seats = this.#seats.toReversed()
  }

  viewFor(slot: number): TableView {
    const { key, kind, name, host, encrypted } = this.setting
    return {
      key,
      kind,
      name,
      host,
      you: slot,
      seats: this.#seats,
      gone: this.#gone,
      watchers: this.#watchers,
      objects: noObjects,
      seq: this.#seq,
      playedAt: this.#lastMoveSeq,
      encrypted,
      hostAway: false, // this and `roomTitle` are filled in at the viewer's device
      over: this.#canBeginAgain,
      roomTitle: '',
      ...this.gameView(this.seatOf(slot)),
    }
  }

  /** Refuses a move if it isn't the player's turn, or if the move was meant for an earlier position. */
  protected expectTurn(seat: number, seatOnTurn: number | undefined, seenSeq: number) {
    if (seat !== seatOnTurn || seenSeq < this.#lastMoveSeq) throw new CoreError(moveNotAllowed)
  }

  /** Refuses from now on what was meant for the position before. */
  #publishMove() {
    this.#lastMoveSeq = this.#seq + 1
    this.#publish()
  }

  #publishPeople() {
    this.peopleChanged()
    this.#publish()
  }

  #publish() {
    this.#seq++
    this.#scheduleNext()
    this.setting.changed()
  }

  #scheduleNext() {
    clearTimeout(this.#timer)
    const step = this.nextStep()
    if (!step || this.#stoppedAt !== undefined) return
    this.#timer = setTimeout(
      () => {
        step.run()
        this.#publishMove()
      },
      Math.max(0, step.at - this.now),
    )
  }
}
