/** What a piece looks like: its picture, or an icon on its colour. */
import DieIcon from '@mui/icons-material/CasinoOutlined'
import TokenIcon from '@mui/icons-material/CircleOutlined'
import CardIcon from '@mui/icons-material/CropPortrait'
import SwordsIcon from '@mui/icons-material/FlashOn'
import BoardIcon from '@mui/icons-material/MapOutlined'
import CoinIcon from '@mui/icons-material/MonetizationOnOutlined'
import ShieldIcon from '@mui/icons-material/ShieldOutlined'
import { type BuilderDoc, type BuilderPiece, findAsset } from '../../../games/model/documents'
import { SizedPicture } from '../../parts/sized_picture'
import { cssColor } from '../css_color'
import style from './piece_preview.module.css'

/** By the `icon` of a piece, or by its `kind` if that icon isn't here. */
const icons: Readonly<Record<string, typeof DieIcon>> = {
  board: BoardIcon,
  cards: CardIcon,
  card: CardIcon,
  shield: ShieldIcon,
  swords: SwordsIcon,
  die: DieIcon,
  coins: CoinIcon,
  chips: CoinIcon,
}

const PieceIcon = ({ icon, kind }: Pick<BuilderPiece, 'icon' | 'kind'>) => {
  const Icon = icons[icon] ?? icons[kind] ?? TokenIcon
  return <Icon className={style.icon} />
}

interface PiecePreviewProps {
  readonly doc: BuilderDoc
  readonly piece: BuilderPiece
  /** In pixels. Without it, the surrounding styles decide. */
  readonly size?: number
}

export const PiecePreview = ({ doc, piece, size }: PiecePreviewProps) => {
  const asset = findAsset(doc, piece.asset)
  return (
    <span className={style.preview} style={{ width: size, background: cssColor(piece.color) }}>
      {asset ? <SizedPicture bytes={asset.bytes} /> : <PieceIcon {...piece} />}
    </span>
  )
}
