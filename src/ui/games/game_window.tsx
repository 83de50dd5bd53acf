/**
 * A window that shows a single table. Nothing in the application opens it yet. It has a controller of its own, and closing it
 * doesn't leave the table.
 */
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { GameController } from '../../games/model/controller'
import { type GameKind, kindFromWire, type TableKey, tableText } from '../../games/model/games'
import { useL } from '../../l10n/use_l'
import { showNotice } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { SecondWindow } from '../parts/second_window'
import { makeGameController } from './game_hub'
import { gameTitleFor } from './game_title'
import { TableScreen } from './table_screen'
import style from './table_screen.module.css'

/**
 * An argument without this prefix is rejected.
 */
const prefix = 'velwyn-game:'

interface ShownGame {
  readonly table: TableKey
  readonly kind: GameKind
}

/**
 * `decodeURIComponent` throws on a broken escape such as a lone "%". Here that becomes undefined,
 * so the parser can reject the argument like any other wrong one.
 */
const decoded = (part: string) => {
  try {
    return decodeURIComponent(part)
  } catch {
    return undefined
  }
}

/** Reads which table a window shows from "velwyn-game:", followed by community, channel, table and kind, separated by "/". */
export const parseGameWindowArgument = (argument: string): ShownGame | undefined => {
  // A missing prefix gives an empty list, which then fails the check for four parts.
  const parts = argument.startsWith(prefix) ? argument.slice(prefix.length).split('/') : []
  // Decoding comes after the split, so an escaped slash stays inside its part: "gen%2Feral"
  // becomes "gen/eral" and not two parts.
  const [community, channel] = parts.slice(0, 2).map(decoded)
  const [, , id = '', kind = ''] = parts
  if (parts.length !== 4 || community === undefined || channel === undefined || !/^\d+$/.test(id)) return undefined
  return { table: { id: Number(id), room: { community, channel } }, kind: kindFromWire(kind) }
}

/**
 * Connects the window to its own controller and holds it for the view. The game is undefined if
 * the argument couldn't be read; the window then keeps showing the waiting text.
 */
class GameWindowState extends ViewState {
  /**
   * Stays undefined until the connection is set up. Setting it makes the observing view switch
   * from the waiting text to the table.
   */
  @observableRef accessor controller: GameController | undefined = undefined

  constructor(
    readonly game: ShownGame | undefined,
    private readonly close: () => void,
  ) {
    super()
  }

  override start() {
    this.#connect()
  }

  /**
   * Waits until the controller has left the table before it closes the window. Without a readable
   * game there is nothing to leave, so it just closes.
   */
  async leave() {
    if (this.game) await this.controller?.leave(this.game.table)
    this.close()
  }

  async #connect() {
    const controller = await makeGameController()
    this.own(() => controller.dispose())
    const { game } = this
    // The window may have been closed while the controller was loading. Then no table is set up
    // and the view gets no controller.
    if (this.ended) return
    // simulated games don't share their tables between windows, so this one has to set up its own
    if (game && 'openTable' in controller && !controller.table(game.table)) controller.openTable(game.table, game.kind)
    // Comes last, so that the table of a simulated game exists before the screen is drawn with
    // this controller.
    this.controller = controller
  }
}

interface GameWindowProps {
  readonly argument: string
  readonly close: () => void
}

const GameWindow = observer(({ argument, close }: GameWindowProps) => {
  const state = useViewState(() => new GameWindowState(parseGameWindowArgument(argument), close))
  const l = useL()
  const { controller, game } = state
  // Used only for the window's title, which falls back to the application's name while the
  // controller doesn't know the table.
  const view = game && controller?.table(game.table)
  return (
    <div data-key="game-window" className={style.window}>
      <title>{view ? gameTitleFor(l, view.kind, view.name) : 'Velwyn'}</title>
      {game && controller ? (
        <TableScreen
          key={tableText(game.table)}
          table={game.table}
          actions={{ controller, leave: () => state.leave(), say: showNotice }}
        />
      ) : (
        <p className={style.waiting}>{l.gameWaitingForTable}</p>
      )}
    </div>
  )
})

/**
 * The `close` callback refers to `opened` before it has a value. That works because it is called
 * only later, when the person leaves the table.
 */
export const openGameWindow = (argument: string) => {
  const opened = SecondWindow.open(<GameWindow argument={argument} close={() => opened?.close()} />, {
    width: 1000,
    height: 720,
  })
  return opened
}
