/** The state of the dialog for starting a table: the games to choose from, and how more are added. */
import { computed, observable, observableRef } from 'mobx'
import type { GameController } from '../../games/model/controller'
import type { GameCategory, GameInfo, RoomKey, TableKey } from '../../games/model/games'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { bytesOf, pickFiles } from '../../platform/pick_files'
import { FormState } from '../../toolkit/form_state'
import { confirm } from '../parts/confirmation'
import { gameTitle } from './game_title'

/** Role-play isn't offered yet, neither built in nor imported. */
const isPlayable = ({ kind, category }: GameInfo) => kind !== 'dnd' && category !== 'rpg'

/** The result of the dialog: a table that was started, or a document to open in the builder ("" for a new one). */
export type PickResult = { readonly table: TableKey } | { readonly builderDoc: string }

export interface StartTableProps {
  readonly controller: GameController
  readonly room: RoomKey
  readonly roomTitle: string
  readonly encrypted: boolean
  /** Called after a game was removed from this device. */
  readonly onRemoved: (gameId: string) => void
}

/**
 * Built-in games are read once, the person's own are loaded and reloaded, and both pass through
 * the same filter. Starting a game and opening a saved table share `#open`, which closes the
 * dialog with the new table.
 */
export class StartTableState extends FormState {
  @observable accessor category: GameCategory | undefined = undefined
  @observable accessor query = ''
  @observable accessor note: string | undefined = undefined
  @observableRef accessor chosen: GameInfo | undefined
  /**
   * `#loadMyGames` replaces the whole array. Only that assignment is observed, so changing the
   * array in place wouldn't update `myGames`.
   */
  @observableRef private accessor allMyGames: readonly GameInfo[] = []
  readonly #builtIn: readonly GameInfo[]

  constructor(
    private readonly props: StartTableProps,
    readonly close: (result: PickResult) => void,
  ) {
    super()
    this.#builtIn = props.controller.catalogue().filter(isPlayable)
    // The main button has a game from the beginning, unless the catalogue has nothing playable.
    this.chosen = this.#builtIn[0]
  }

  override start() {
    // Nobody waits for this, so a failure has to be caught here. The built-in games can be used
    // meanwhile.
    this.#loadMyGames().catch((error) => {
      this.error = errorText(error)
    })
  }

  @computed get builtIn() {
    return this.#builtIn.filter((game) => this.#matches(game))
  }

  @computed get myGames() {
    return this.allMyGames.filter((game) => this.#matches(game))
  }

  /** Called when the person presses Enter in the search field. */
  chooseFirst() {
    // Built-in matches go first. With no built-in match and two of the person's own, the first of
    // those two is chosen; with no match at all, the earlier choice stays.
    this.chosen = this.builtIn[0] ?? this.myGames[0] ?? this.chosen
  }

  startGame(game = this.chosen) {
    if (game) this.#open((controller, room) => controller.start(room, game))
  }

  async openSavedTable() {
    const [file] = await pickFiles({ accept: '.vwsave' })
    // The dialog may have ended while the person was still picking a file, hence the second
    // condition.
    if (file && !this.ended) this.#open(async (controller, room) => controller.loadSave(room, await bytesOf(file)))
  }

  async importGame() {
    const [file] = await pickFiles({ accept: '.vwgame' })
    if (!file || this.ended) return
    const bringIn = async () => {
      const game = await this.props.controller.importGame(file.name, await bytesOf(file))
      await this.#loadMyGames()
      // A game that isn't playable is left out of the list by `#loadMyGames`, so choosing it would
      // mark no tile. The person gets a note instead.
      if (isPlayable(game)) this.chosen = game
      this.note = isPlayable(game) ? tr.pickerAddedToMyGames(game.name) : tr.gameNotAvailable
    }
    await this.run(bringIn, () => tr.gameCouldNotRead(file.name))
  }

  async remove({ id, name }: GameInfo) {
    const { controller, onRemoved } = this.props
    const isSure = await confirm({ title: tr.removeEmojiItemQuestion(name), yes: tr.botRemoveAction, danger: true })
    if (!isSure) return
    await this.run(async () => {
      await controller.removeGame(id)
      // Runs only after the removal succeeded; if `removeGame` fails, the choice and the list stay
      // as they were.
      onRemoved(id)
      if (this.chosen?.id === id) this.chosen = this.#builtIn[0]
      await this.#loadMyGames()
    })
  }

  /**
   * The query is compared with the translated title and with the game's own name, ignoring case: "
   * CHE" finds "Chess". A query of nothing but spaces matches every name.
   */
  #matches(game: GameInfo) {
    const query = this.query.trim().toLowerCase()
    const names = [gameTitle(tr, game), game.name]
    const isOfCategory = this.category === undefined || game.category === this.category
    return isOfCategory && names.some((name) => name.toLowerCase().includes(query))
  }

  async #loadMyGames() {
    this.allMyGames = (await this.props.controller.myGames()).filter(isPlayable)
  }

  #open(open: (controller: GameController, room: RoomKey) => Promise<TableKey>) {
    const { controller, room } = this.props
    // `close` runs after `open` has resolved. If starting fails, the dialog stays open.
    return this.run(async () => this.close({ table: await open(controller, room) }), tr.pickerStartFailed)
  }
}
