/** A game of two with a result. At the same table another one can follow, in which they change sides. */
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
