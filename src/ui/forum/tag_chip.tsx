/** A forum's tag that can be chosen. */
import Chip from '@mui/material/Chip'

/**
 * Draws a chip whose colour, filling and `aria-pressed` all follow `chosen`; it keeps no state, so
 * its owner must update that after `onChoose`.
 */
interface TagChipProps {
  readonly dataKey: string
  readonly name: string
  readonly chosen: boolean
  readonly onChoose: () => void
}

export const TagChip = ({ dataKey, name, chosen, onChoose }: TagChipProps) => (
  <Chip
    data-key={dataKey}
    label={name}
    aria-pressed={chosen}
    color={chosen ? 'primary' : 'default'}
    variant={chosen ? 'filled' : 'outlined'}
    onClick={onChoose}
  />
)
