/** A small icon in a row that says something about it, also aloud. */
import MutedIcon from '@mui/icons-material/NotificationsOffOutlined'
import type SvgIcon from '@mui/material/SvgIcon'
import { useL } from '../../l10n/use_l'
import list from './home_list.module.css'

interface RowMarkProps {
  readonly Icon: typeof SvgIcon
  readonly label: string
  /** What it means, where the label alone doesn't tell. */
  readonly tip?: string
  readonly dataKey?: string
  readonly className?: string
}

export const RowMark = ({ Icon, label, tip = label, dataKey, className = '' }: RowMarkProps) => (
  <span role="img" data-key={dataKey} aria-label={label} data-tip={tip} className={`${list.mark} ${className}`}>
    <Icon fontSize="inherit" />
  </span>
)

export const MutedMark = () => <RowMark Icon={MutedIcon} label={useL().muteStateMuted} />
