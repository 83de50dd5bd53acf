/** An icon button in a panel's header. */
import IconButton, { type IconButtonProps } from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'

interface PanelButtonProps extends IconButtonProps {
  /** Read aloud, and shown to a pointer. */
  readonly label: string
}

export const PanelButton = ({ label, ...button }: PanelButtonProps) => (
  <Tooltip title={label}>
    <IconButton size="small" aria-label={label} {...button} />
  </Tooltip>
)
