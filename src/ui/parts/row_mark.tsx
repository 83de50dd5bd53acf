/** A small icon in a row that says something about it. Screen readers read its label. */
import MutedIcon from '@mui/icons-material/NotificationsOffOutlined'
import type SvgIcon from '@mui/material/SvgIcon'
import { useL } from '../../l10n/use_l'
import list from './home_list.module.css'

interface RowMarkProps {
  readonly Icon: typeof SvgIcon
  readonly label: string
  /** Explains the icon, if the label isn't enough. */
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
