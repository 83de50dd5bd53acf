/** One of a few choices that are shown side by side. */
import Chip from '@mui/material/Chip'

interface ChoiceChipProps {
  readonly 'data-key'?: string
  readonly label: string
  readonly chosen: boolean
  readonly disabled?: boolean
  readonly choose: () => void
}

export const ChoiceChip = ({ 'data-key': dataKey, label, chosen, disabled, choose }: ChoiceChipProps) => (
  <Chip
    data-key={dataKey}
    label={label}
    aria-pressed={chosen}
    color={chosen ? 'primary' : 'default'}
    variant={chosen ? 'filled' : 'outlined'}
    disabled={disabled}
    onClick={choose}
  />
)
