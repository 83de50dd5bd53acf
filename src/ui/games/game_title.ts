/** The titles of games in the person's language. */
import type { GameInfo, GameKind } from '../../games/model/games'
import type { L } from '../../l10n/gen/l'

/** Built-in games have a translated title, whatever the table's name is. Other games keep their own name. */
export const gameTitleFor = (l: L, kind: GameKind, name: string) => {
  switch (kind) {
    case 'holdem':
      return l.gameNameHoldem
    case 'omaha':
      return l.gameNameOmaha
    case 'chess':
      return l.gameNameChess
    case 'checkers':
      return l.gameNameCheckers
    case 'backgammon':
      return l.gameNameBackgammon
    case 'crazyEights':
      return l.gameNameCrazyEights
    case 'freeCards':
      return l.gameNameDeck
    case 'freeDice':
      return l.gameNameDiceTray
    case 'dnd':
    case 'custom':
      return name
  }
}

export const gameTitle = (l: L, { kind, name }: GameInfo) => gameTitleFor(l, kind, name)
