/** The icon of a game: the one that its maker chose, or the one for its kind. */
import DragonIcon from '@mui/icons-material/AutoAwesome'
import DiceIcon from '@mui/icons-material/CasinoOutlined'
import CheckersIcon from '@mui/icons-material/CircleOutlined'
import ChessIcon from '@mui/icons-material/EmojiEventsOutlined'
import PuzzleIcon from '@mui/icons-material/Extension'
import CastleIcon from '@mui/icons-material/Fort'
import BackgammonIcon from '@mui/icons-material/GridView'
import EightsIcon from '@mui/icons-material/LooksOneOutlined'
import PokerIcon from '@mui/icons-material/Style'
import CardsIcon from '@mui/icons-material/StyleOutlined'
import type { GameKind } from '../../games/model/games'

const byName: Readonly<Record<string, typeof DiceIcon>> = {
  dragon: DragonIcon,
  castle: CastleIcon,
  puzzle: PuzzleIcon,
}

const byKind: Readonly<Record<GameKind, typeof DiceIcon>> = {
  holdem: PokerIcon,
  omaha: PokerIcon,
  chess: ChessIcon,
  checkers: CheckersIcon,
  backgammon: BackgammonIcon,
  crazyEights: EightsIcon,
  freeCards: CardsIcon,
  freeDice: DiceIcon,
  dnd: DragonIcon,
  custom: PuzzleIcon,
}

interface GameIconProps {
  readonly kind: GameKind
  /** The name of the icon that the game's maker chose. */
  readonly icon?: string
  readonly size: number
}

export const GameIcon = ({ kind, icon = '', size }: GameIconProps) => {
  const Icon = byName[icon] ?? byKind[kind]
  return <Icon sx={{ fontSize: size }} />
}
