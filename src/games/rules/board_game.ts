/** A game for two players that ends with a result. They can then start another one at the same table, and swap sides for it. */
import { GameTable } from './table'

export abstract class BoardGame<State extends { readonly result?: string | undefined }> extends GameTable<State> {
  protected abstract readonly newGame: State

  protected override get isOver() {
    return this.state.result !== undefined
  }

  protected override beginAgain() {
    this.state = this.newGame
    this.changeSides()
  }
}
