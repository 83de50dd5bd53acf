/**
 * A role-play table: a battle map under fog, tokens, whose turn it is, and a log of dice. The host is the game master and sees
 * everything. The other players' views don't contain hidden monsters. A new table shows an example: a fight in its third round.
 */
import { CoreError } from '../../core_bridge/native_core'
import { parseDiceFormula, rollDice } from '../model/dice'
import { type GameIntent, type IntentOf, moveNotAllowed } from '../model/intents'
import { list, shape, type Value, whole } from '../model/json'
import { isKind, type Layer, type Obj, objectMap, type TokenKind } from '../model/objects'
import { DiceRoll, type DndView, InitiativeEntry } from '../model/role_play_view'
import { objectAt } from './free_table'
import { GameTable } from './table'

/**
 * `turn` is an index into the full `initiative` list, hidden rows included, so each view has to
 * translate it. `until` is the time at which a ping disappears.
 */
const DndState = shape({
  objects: objectMap,
  initiative: list(InitiativeEntry),
  turn: whole(),
  round: whole(3),
  log: list(DiceRoll),
  pings: list(shape({ cell: whole(), until: whole() })),
})
type DndState = Value<typeof DndState>

const boardId = 1
/**
 * The fog is looked up by this fixed id when cells change and when monsters are hidden, so it must
 * stay the id that `begin` uses.
 */
const fogId = 2
/**
 * Cells are numbered row by row as row * cols + col, so row 5, column 22 is cell 152. The fog's
 * set and the lookup in `#isHidden` must use the same numbering.
 */
const grid = { hex: false, cell: 48, cols: 26, rows: 18 }
const centre = (cells: number) => (cells + 0.5) * grid.cell
const pingMs = 3000
const longestLog = 50
const monsterColor = 0xffc0392b

/** The cells that are under fog at the start. */
const darkness = () => {
  const hidden = new Set<number>()
  for (let row = 0; row < grid.rows; row++)
    for (let col = 0; col < grid.cols; col++) {
      // Rows 0, 1, 16 and 17 and columns 19 to 25 are dark, and so is the lower part from row 12
      // and column 8 on.
      const wall = row < 2 || row > 15 || col > 18
      const cellar = row >= 12 && col >= 8
      if (wall || cellar) hidden.add(row * grid.cols + col)
    }
  return hidden
}

/** The tokens of the players, in the order of their seats, without the game master. */
const party = [
  { token: 10, col: 3, row: 7, color: 0xff6c9cff, init: 19, hp: 31, maxHp: 38 },
  { token: 12, col: 4, row: 10, color: 0xffffb86b, init: 14, hp: 18, maxHp: 44 },
  { token: 11, col: 6, row: 9, color: 0xffff79c6, init: 11, hp: 27, maxHp: 27 },
  { token: 13, col: 2, row: 11, color: 0xffc39bff, init: 6, hp: 22, maxHp: 30 },
]

/**
 * The last two are hidden twice: they are on the master's layer, and their cells are under fog.
 * Players see them only after both have been changed.
 */
const monsters = [
  { token: 14, col: 14, row: 6, layer: 'all' },
  { token: 15, col: 13, row: 8, layer: 'all' },
  { token: 16, col: 22, row: 5, layer: 'gm' },
  { token: 17, col: 21, row: 14, layer: 'gm' },
] as const

type Look = Pick<TokenKind, 'label' | 'color' | 'disc'>

const tokenAt = (id: number, col: number, row: number, look: Look, layer: Layer = 'all'): Obj => ({
  ...objectAt(id, centre(col), centre(row), 5, { t: 'token', image: '', size: 0.9 * grid.cell, ...look }),
  layer,
})

const exampleRoll = (who: string, label: string, formula: string, dice: number[], modifier: number): DiceRoll => ({
  who,
  label,
  formula,
  dice,
  dropped: dice.map(() => false),
  modifier,
  total: dice.reduce((sum, value) => sum + value, modifier),
  secret: false,
  gm: false,
})

/**
 * Intents arrive in `play`, which checks the right to act and then replaces the state through
 * `#set` or `#put`; objects and lists are copied, not changed in place. `gameView` filters that
 * one state anew for each viewer, so whatever must stay secret has to be removed there.
 */
export class RolePlayTable extends GameTable<DndState> {
  protected readonly stateForm = DndState
  protected state: DndState = { objects: new Map(), initiative: [], turn: 0, round: 3, log: [], pings: [] }

  protected override begin() {
    const { cell, cols, rows } = grid
    const map = objectAt(boardId, 0, 0, 0, { t: 'board', image: '', w: cols * cell, h: rows * cell, grid })
    const fog = objectAt(fogId, 0, 0, 1, { t: 'fog', board: boardId, hidden: darkness() })
    // Empty seats and the host are left out before heroes are assigned, so the first hero goes to
    // the first other player. Heroes without a player don't appear, and players after the fourth
    // get no hero.
    const players = this.seats.flatMap((player) => (player && player.slot !== this.setting.host ? [player] : []))
    const heroes = party.flatMap((hero, at) => {
      const player = players[at]
      return player ? [{ ...hero, player }] : []
    })
    const objects = [
      { ...map, locked: true },
      { ...fog, locked: true },
      ...heroes
        .map(({ token, col, row, color, player }) =>
          tokenAt(token, col, row, { label: player.name.charAt(0), color, disc: true }),
        )
        .sort((one, other) => one.id - other.id),
      ...monsters.map(({ token, col, row, layer }) =>
        tokenAt(token, col, row, { label: 'G', color: monsterColor, disc: false }, layer),
      ),
    ]
    // The token id ties this row to its monster: when token 14 is hidden from a player, the row is
    // too.
    const boss = { name: 'Goblin boss', init: 17, hp: 12, maxHp: 21, token: 14, monster: true, conditions: [] }
    const heroRows = heroes.map(({ player, init, hp, maxHp, token }) => ({
      name: player.name,
      account: player.account,
      init,
      hp,
      maxHp,
      token,
      monster: false,
      conditions: [],
    }))
    const attacker = players[0]?.name ?? ''
    // Rows are sorted by falling initiative. With four heroes that gives 19, 17, 14, 11, 6, so the
    // boss is second and turn 0 belongs to the first hero.
    this.state = {
      ...this.state,
      objects: new Map(objects.map((object) => [object.id, object])),
      initiative: [...heroRows, boss].sort((one, other) => other.init - one.init),
      log: [
        exampleRoll(attacker, 'Attack', '1d20+7', [14], 7),
        exampleRoll(attacker, 'Damage', '2d6+4', [5, 3], 4),
        { ...exampleRoll('GM', '', '1d20', [17], 0), secret: true, gm: true },
      ],
    }
  }

  protected override nextStep() {
    // Without pings the minimum is Infinity, and no step is planned. Otherwise the step runs when
    // the earliest ping ends and removes all pings with that same end, while later ones wait for
    // another step.
    const until = Math.min(...this.state.pings.map((ping) => ping.until))
    if (!Number.isFinite(until)) return undefined
    return { at: until, run: () => this.#set({ pings: this.state.pings.filter((ping) => ping.until > until) }) }
  }

  #set(changes: Partial<DndState>) {
    this.state = { ...this.state, ...changes }
  }

  /**
   * The host is stored as a slot, not as a seat index, so the seat's player has to be looked up
   * first. An undefined seat is not the master.
   */
  #isMaster(seat: number | undefined) {
    return seat !== undefined && this.seats[seat]?.slot === this.setting.host
  }

  /**
   * The first switch holds what everybody may do, and each of its cases returns. Whatever gets
   * past it needs the master, so a new intent for players belongs above that check.
   */
  protected play(seat: number, intent: GameIntent) {
    const isMaster = this.#isMaster(seat)
    switch (intent.t) {
      case 'ping':
        return this.#set({
          pings: [...this.state.pings, { cell: intent.cell, until: this.now + pingMs }].slice(-100),
        })
      case 'formula':
        return this.#roll(seat, isMaster, intent)
      case 'move': {
        const object = this.#find(intent.id)
        // Locked objects, such as the map and the fog, can't be moved even by the master. Players
        // also can't move what is hidden from them.
        if (object.locked || (!isMaster && this.#isHidden(object))) throw new CoreError(moveNotAllowed)
        return this.#put({ ...object, x: intent.x, y: intent.y })
      }
    }
    if (!isMaster) throw new CoreError(moveNotAllowed)
    switch (intent.t) {
      case 'hp': {
        const row = this.state.initiative[intent.index]
        if (!row) throw new CoreError('no such entry')
        // Hit points are kept between 0 and the row's maximum: with a maximum of 38, 50 becomes 38
        // and -5 becomes 0.
        const hp = Math.min(row.maxHp, Math.max(0, intent.hp))
        return this.#set({ initiative: this.state.initiative.with(intent.index, { ...row, hp }) })
      }
      case 'next': {
        const { initiative, turn, round } = this.state
        if (initiative.length === 0) throw new CoreError('this table has no initiative tracker')
        // After the last row the turn wraps to 0, which starts a new round: with five rows, turn 4
        // in round 3 leads to turn 0 in round 4.
        const next = (turn + 1) % initiative.length
        return this.#set({ turn: next, round: next === 0 ? round + 1 : round })
      }
      case 'fog': {
        const fog = this.#find(fogId)
        if (!isKind(fog, 'fog')) throw new CoreError('this table has no fog')
        // The set is copied first, so the fog object in the previous state keeps its cells.
        const hidden = new Set(fog.kind.hidden)
        for (const cell of intent.cells) intent.reveal ? hidden.delete(cell) : hidden.add(cell)
        return this.#put({ ...fog, kind: { ...fog.kind, hidden } })
      }
      case 'layer':
        return this.#put({ ...this.#find(intent.id), layer: intent.layer })
      default:
        throw new CoreError(moveNotAllowed)
    }
  }

  /**
   * A formula that can't be parsed is refused before anything is rolled or logged. The secret flag
   * counts only for the master; a player's roll is logged openly even if it was set.
   */
  #roll(seat: number, gm: boolean, { formula, secret }: IntentOf<'formula'>) {
    const terms = parseDiceFormula(formula)
    if (!terms) throw new CoreError(moveNotAllowed)
    const { rolls, ...result } = rollDice(terms, this.setting.random)
    const line = {
      ...result,
      dice: rolls,
      who: gm ? 'GM' : (this.seats[seat]?.name ?? ''),
      label: '', // only the example's rolls have one
      formula: formula.replaceAll(' ', ''),
      secret: gm && secret,
      gm,
    }
    this.#set({ log: [...this.state.log, line].slice(-longestLog) })
  }

  #find(id: number) {
    const object = this.state.objects.get(id)
    if (!object) throw new CoreError('no such entry')
    return object
  }

  #put(object: Obj) {
    this.#set({ objects: new Map(this.state.objects).set(object.id, object) })
  }

  /** Whether an object is hidden from players: it is on the game master's layer, or a monster (a square token) in the fog. */
  #isHidden({ layer, kind, x, y }: Obj) {
    // The master's layer hides any kind of object, wherever it is. The fog hides only monsters, so
    // a player's round token stays visible in a dark cell.
    if (layer === 'gm') return true
    const fog = this.state.objects.get(fogId)
    // Positions are turned back into a cell number: x 1100, y 300 gives row 6 and column 22, so
    // cell 178.
    const cell = Math.floor(y / grid.cell) * grid.cols + Math.floor(x / grid.cell)
    const isMonster = kind.t === 'token' && !kind.disc
    return isMonster && isKind(fog, 'fog') && fog.kind.hidden.has(cell)
  }

  protected gameView(seat: number | undefined) {
    const { objects, initiative, turn, round, log, pings } = this.state
    const youGm = this.#isMaster(seat)
    // An initiative row without a token, or whose token no longer exists, counts as seen, so it
    // stays in the players' lists.
    const isSeen = (id: number | undefined) => {
      const object = id === undefined ? undefined : objects.get(id)
      return youGm || !object || !this.#isHidden(object)
    }
    const visibleRows = initiative.filter(({ token }) => isSeen(token))
    // The turn is found again by identity among the visible rows, which works because filtering
    // keeps the same row objects. It is -1 if the acting row is hidden from this viewer, and 0 if
    // there is no acting row.
    const acting = initiative[turn]
    // Secret rolls stay in the players' logs as lines with their roller, but the formula, dice,
    // modifier and total are blanked.
    const dnd: DndView = {
      board: boardId,
      campaign: this.setting.name,
      map: 'Sunken Keep',
      feetPerCell: 5,
      youGm,
      gmName: this.seats.find((player) => player?.slot === this.setting.host)?.name ?? '',
      initiative: visibleRows,
      turn: acting ? visibleRows.indexOf(acting) : 0,
      round,
      log: log.map((line) =>
        line.secret && !youGm ? { ...line, formula: '', dice: [], dropped: [], modifier: 0, total: 0 } : line,
      ),
      pings: pings.map(({ cell }) => cell),
    }
    return { objects: new Map([...objects].filter(([id]) => isSeen(id))), dnd }
  }
}
