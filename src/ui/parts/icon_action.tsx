/** A button that shows nothing but an icon: its label is read aloud and shown to a pointer. */
import IconButton, { type IconButtonProps } from '@mui/material/IconButton'

interface IconActionProps extends IconButtonProps {
  readonly label: string
}

export const IconAction = ({ label, ...button }: IconActionProps) => (
  <IconButton size="small" aria-label={label} title={label} {...button} />
)
