/** A field for a whole number within bounds. While the person types it shows their text, not the corrected number. */
import TextField from '@mui/material/TextField'
import { useState } from 'react'

interface NumberFieldProps {
  readonly name: string
  readonly label?: string
  /** For screen readers, if there is no visible label. */
  readonly spoken?: string
  readonly value: number
  readonly least: number
  readonly most: number
  readonly onChange: (value: number) => void
}

export const NumberField = ({ name, label, spoken = label, value, least, most, onChange }: NumberFieldProps) => {
  const [typed, setTyped] = useState<string>()
  return (
    <TextField
      size="small"
      data-key={name}
      label={label}
      value={typed ?? value}
      slotProps={{ htmlInput: { inputMode: 'numeric', 'aria-label': spoken } }}
      onChange={({ target }) => {
        const digits = target.value.replace(/\D/g, '').slice(0, 6)
        setTyped(digits)
        if (digits) onChange(Math.min(most, Math.max(least, Number(digits))))
      }}
      onBlur={() => setTyped(undefined)}
    />
  )
}
