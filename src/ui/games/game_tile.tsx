/** A game in the dialog for starting a table. */
import DeleteIcon from '@mui/icons-material/DeleteOutlined'
import EditIcon from '@mui/icons-material/EditOutlined'
import type { GameInfo } from '../../games/model/games'
import { formatByteSize } from '../../l10n/byte_size'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { IconAction } from '../parts/icon_action'
import { GameIcon } from './game_icon'
import style from './game_tile.module.css'
import { gameTitle } from './game_title'
import { ChessGlyph } from './pieces/chess_glyph'
import { DieFace } from './pieces/die_face'
import { SuitIcon } from './pieces/suit_icon'

/**
 * Games with a fixed number of players show one number: 2 and 2 give a count of 2, while 2 and 9
 * give a range.
 */
const playersText = (l: L, { minPlayers: min, maxPlayers: max }: GameInfo) =>
  min === max ? l.pickerPlayerCount(max) : l.pickerPlayerRange({ min, max })

/**
 * Builds the second line of a tile, which is also read out as part of its label. Kinds without a
 * case of their own, such as checkers, show just the number of players.
 */
const subtitleOf = (l: L, game: GameInfo) => {
  const players = playersText(l, game)
  const withPlayers = (detail: string) => `${players} · ${detail}`
  switch (game.kind) {
    case 'holdem':
      return withPlayers(l.pickerPlayChips)
    case 'omaha':
      return withPlayers(l.pickerPotLimit)
    case 'chess':
      return withPlayers(l.pickerClocks)
    case 'backgammon':
      return withPlayers(l.pickerDoublingCube)
    case 'freeCards':
      return l.pickerNoRules
    case 'freeDice':
      return l.pickerAnyDice
    case 'custom':
      // A sharer takes precedence over `mine`, and the size of the game then stands in place of
      // the number of players.
      if (game.sharedBy) return `${l.pickerSharedBy(game.sharedBy)} · ${formatByteSize(l, game.bytes)}`
      return game.mine ? `${l.pickerMadeByYou} · ${players}` : players
    default:
      return players
  }
}

/**
 * The suit is fixed, since the card is mere decoration that tells Hold'em ("A") and Omaha ("K")
 * apart.
 */
const MiniCard = ({ rank }: { readonly rank: string }) => (
  <span className={style.card}>
    {rank}
    <SuitIcon suit="S" size={11} color="currentColor" />
  </span>
)

/**
 * Some built-in games get a drawn piece instead of an icon. The maker's `icon` counts only in the
 * default case, where `GameIcon` falls back to the kind if it doesn't know the name.
 */
const TileIcon = ({ kind, icon }: GameInfo) => {
  switch (kind) {
    case 'holdem':
      return <MiniCard rank="A" />
    case 'omaha':
      return <MiniCard rank="K" />
    case 'chess':
      return <ChessGlyph piece="N" size={28} />
    case 'crazyEights':
      return <span className={style.eight}>8</span>
    case 'freeDice':
      // Five pips on a six-sided die. Its own label for screen readers has no effect here, as the
      // tile hides the icon from them.
      return <DieFace sides={6} value={5} size={28} />
    default:
      return <GameIcon kind={kind} icon={icon} size={24} />
  }
}

interface GameTileProps {
  readonly game: GameInfo
  readonly chosen: boolean
  readonly choose: () => void
  /**
   * Runs on a double click. The browser sends two single clicks first, so `choose` has already
   * been called twice by then and must tolerate the repetition.
   */
  readonly start: () => void
  /** Opens the game in the builder; false if the person didn't make it. */
  readonly edit: (() => void) | false
  /** False for built-in games. */
  readonly remove: (() => void) | false
}

/**
 * The edit and remove buttons are siblings of the large button, because HTML doesn't allow a
 * button inside another. If either action is given, the tile also gets the `changeable` style; an
 * action that is false leaves out its button.
 */
export const GameTile = ({ game, chosen, choose, start, edit, remove }: GameTileProps) => {
  const l = useL()
  const title = gameTitle(l, game)
  const subtitle = subtitleOf(l, game)
  return (
    <div className={style.place}>
      <button
        type="button"
        data-key={`game-${game.id}`}
        className={edit || remove ? `${style.tile} ${style.changeable}` : style.tile}
        aria-label={`${title}, ${subtitle}`}
        aria-pressed={chosen}
        onClick={choose}
        onDoubleClick={start}
      >
        <span className={style.icon} data-icon={game.icon} aria-hidden="true">
          <TileIcon {...game} />
        </span>
        <span className={style.texts}>
          <span className={style.title}>{title}</span>
          <span className={style.subtitle}>{subtitle}</span>
        </span>
      </button>
      <div className={style.changes}>
        {edit && (
          <IconAction label={l.builderTitle} data-key={`game-edit-${game.id}`} onClick={edit}>
            <EditIcon />
          </IconAction>
        )}
        {remove && (
          <IconAction label={l.removeEmojiItem(title)} data-key={`game-remove-${game.id}`} onClick={remove}>
            <DeleteIcon />
          </IconAction>
        )}
      </div>
    </div>
  )
}
