/**
 * What every game's table has: its seats, who is there, who watches, a count of its changes, and what happens by itself if
 * nobody acts. Whoever runs the table hands it people and their intents and asks it for the view of each; a game is a class
 * that knows its rules and hides what somebody may not see.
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
  /** One entry a seat; an empty one is absent. */
  readonly seats: readonly (Player | undefined)[]
  readonly encrypted: boolean
  /** Against simulated players: moves may be taken back, and no clock ends the game. */
  readonly practice: boolean
  readonly random: Random
  /** What a custom table is set up from. */
  readonly doc?: BuilderDoc
  /** Told of every change, when it is complete. */
  changed(): void
}

/** What a table does by itself unless something changes it before. */
export interface Step {
  /** In the table's own time. */
  readonly at: number
  run(): void
}

/** The parts of a view that a game adds to its table's. */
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
  /** Slots of people who have gone without giving up their seat. It is theirs until somebody else wants it. */
  #gone: readonly number[] = []
  #watchers: readonly Player[] = []
  #seq = 0
  /** The change by which the game itself last went on; coming, going and asking doesn't count. */
  #playedAt = 0
  #startedAt = performance.now()
  #startDate = Date.now()
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(protected readonly setting: TableSetting) {
    this.#seats = setting.seats
  }

  /** All that the game knows beyond its seats. It can be saved at any moment, so nothing else may hold a part of it. */
  protected abstract state: State
  protected abstract readonly stateForm: Form<State>

  /** Whether a state from a file has as many places as the game: no screen could show another one. */
  protected isWhole(_state: State) {
    return true
  }

  /** What a file tells of the game: nobody learns from it what is still hidden at this table. */
  protected get stateForFile() {
    return this.state
  }

  /** Does what somebody in a seat asks for, or refuses in the error catalogue's words and leaves everything as it was. */
  protected abstract play(seat: number, intent: GameIntent, seen: number): void

  /** The game as the person in that seat may see it. Who only watches has none. */
  protected abstract gameView(seat: number | undefined): GameView

  /** Another value whenever moves that were meant for the one before count no longer. */
  protected get situation(): unknown {
    return this.state
  }

  /** Sets a new table up, once its first people sit. */
  protected begin() {}
  protected next(): Step | undefined {
    return undefined
  }
  /** Whether this game has ended, and another one can follow it here. */
  protected get isOver() {
    return false
  }
  /** Sets the table up for another game. */
  protected beginAgain() {}
  protected seatTaken(_seat: number, _player: Player) {}
  protected seatLeft(_seat: number, _player: Player) {}
  /** Somebody has come, gone or come back. */
  protected peopleChanged() {}

  get seats() {
    return this.#seats
  }

  get watchers() {
    return this.#watchers
  }

  /** Whoever sits there and hasn't gone. */
  get playing() {
    return this.#seats.flatMap((player) => (player && !this.#gone.includes(player.slot) ? player : []))
  }

  protected isThere(seat: number) {
    return this.playing.some(({ slot }) => slot === this.#seats[seat]?.slot)
  }

  /** Milliseconds since the table was set up, without those in which nobody ran it. States hold times of this clock. */
  protected get now() {
    return Math.round(performance.now() - this.#startedAt)
  }

  /** Such a time as views have it. */
  protected dateOf(time: number) {
    return this.#startDate + time
  }

  open() {
    this.begin()
    this.#arm()
  }

  save() {
    return this.#written(this.state)
  }

  /** Nobody is there yet when a file is loaded, and the game doesn't begin without them. */
  saveForFile() {
    return this.#written(this.stateForFile, this.#sitting)
  }

  get #sitting() {
    return this.#seats.flatMap((player) => player?.slot ?? [])
  }

  #written(state: State, gone = this.#gone): unknown {
    return Saved.write({
      seats: this.#seats,
      gone,
      seq: this.#seq,
      time: this.now,
      game: this.stateForm.write(state),
    })
  }

  /** Goes on where a saved table stood. */
  reopen(saved: unknown) {
    const { seats, gone, seq, time, game } = Saved.read(saved)
    const state = this.stateForm.read(game)
    if (seats.length !== this.#seats.length || !this.isWhole(state)) throw new CoreError('bad file reference')
    this.state = state
    this.#seats = seats
    this.#gone = gone
    this.#seq = seq
    this.#playedAt = seq
    this.#startedAt = performance.now() - time
    this.#startDate = Date.now() - time
    this.#arm()
  }

  /** After this nothing happens by itself any more. */
  close() {
    clearTimeout(this.#timer)
  }

  seatOf(slot: number) {
    const seat = this.#seats.findIndex((player) => player?.slot === slot)
    return seat < 0 ? undefined : seat
  }

  /** Comes back to their own seat, takes the first free one, or watches where none is free. */
  join(player: Player, watch = false) {
    if (this.seatOf(player.slot) !== undefined) return this.#comeBack(player.slot)
    this.#watchers = this.#watchers.filter(({ slot }) => slot !== player.slot)
    const empty = this.#seats.indexOf(undefined)
    const seat = empty < 0 ? this.#seats.findIndex((_, at) => !this.isThere(at)) : empty
    if (watch || seat < 0) this.#watchers = [...this.#watchers, player]
    else {
      this.#clear(seat)
      this.#seats = this.#seats.with(seat, player)
      this.seatTaken(seat, player)
    }
    this.#peopleChanged()
  }

  leave(slot: number) {
    this.#watchers = this.#watchers.filter((watcher) => watcher.slot !== slot)
    const seat = this.seatOf(slot)
    if (seat !== undefined) this.#clear(seat)
    this.#peopleChanged()
  }

  /** The game goes on without somebody who has gone and didn't say so. */
  miss(slot: number) {
    if (this.seatOf(slot) === undefined) return this.leave(slot)
    if (this.#gone.includes(slot)) return
    this.#gone = [...this.#gone, slot]
    this.#peopleChanged()
  }

  /** The table was loaded from a file: everybody's seat is theirs when they come, and until then the game goes on without them. */
  missEverybody() {
    this.#gone = this.#sitting
    this.#peopleChanged()
  }

  #comeBack(slot: number) {
    if (!this.#gone.includes(slot)) return
    this.#gone = this.#gone.filter((other) => other !== slot)
    this.#peopleChanged()
  }

  #clear(seat: number) {
    const player = this.#seats[seat]
    if (!player) return
    this.#seats = this.#seats.with(seat, undefined)
    this.#gone = this.#gone.filter((slot) => slot !== player.slot)
    this.seatLeft(seat, player)
  }

  /** `seen` is the `seq` of the view that the person acted on. Throws a refusal. */
  act(slot: number, intent: GameIntent, seen: number) {
    const seat = this.seatOf(slot)
    if (seat === undefined) throw new CoreError('take a seat first')
    this.#comeBack(slot)
    const { situation } = this
    if (intent.t !== 'again') this.play(seat, intent, seen)
    else if (this.#canBeginAgain) this.beginAgain()
    // somebody else was faster
    else if (seen < this.#playedAt) return
    else throw new CoreError(moveNotAllowed)
    if (this.situation === situation) this.#changed()
    else this.#played()
  }

  /** Against simulated players a result is the end. */
  get #canBeginAgain() {
    return this.isOver && !this.setting.practice
  }

  /** Whoever sat second begins the next game. */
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
      playedAt: this.#playedAt,
      encrypted,
      hostAway: false,
      over: this.#canBeginAgain,
      roomTitle: '',
      ...this.gameView(this.seatOf(slot)),
    }
  }

  /** Refuses a move of somebody who isn't on turn, and one that was meant for an earlier position. */
  protected expectTurn(seat: number, onTurn: number | undefined, seen: number) {
    if (seat !== onTurn || seen < this.#playedAt) throw new CoreError(moveNotAllowed)
  }

  #played() {
    this.#playedAt = this.#seq + 1
    this.#changed()
  }

  #peopleChanged() {
    this.peopleChanged()
    this.#changed()
  }

  #changed() {
    this.#seq++
    this.#arm()
    this.setting.changed()
  }

  #arm() {
    clearTimeout(this.#timer)
    const step = this.next()
    if (!step) return
    this.#timer = setTimeout(
      () => {
        step.run()
        this.#played()
      },
      Math.max(0, step.at - this.now),
    )
  }
}
