/** A field to choose the language of a community, or none. Each language is listed by its own name. */
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { languageByCode, languages } from '../../l10n/languages'
import { useL } from '../../l10n/use_l'

interface LanguageFieldProps {
  readonly 'data-key': string
  /** The label is only for screen readers. */
  readonly hidesLabel?: boolean
  /** The text of the choice without a language. */
  readonly none: string
  readonly code: string
  readonly disabled?: boolean
  readonly onChange: (code: string) => void
}

export const languageNameOf = (code: string) => languageByCode(code)?.name ?? code

export const LanguageField = ({ hidesLabel, none, code, onChange, ...field }: LanguageFieldProps) => {
  const label = useL().listingLanguageLabel
  return (
    <TextField
      select
      fullWidth
      label={hidesLabel ? undefined : label}
      value={code}
      onChange={({ target }) => onChange(target.value)}
      slotProps={{
        inputLabel: { shrink: true },
        select: { displayEmpty: true, ...(hidesLabel && { SelectDisplayProps: { 'aria-label': label } }) },
      }}
      {...field}
    >
      <MenuItem value="">{none}</MenuItem>
      {languages.map(({ code, name }) => (
        <MenuItem key={code} value={code} lang={code.replace('_', '-')}>
          {name}
        </MenuItem>
      ))}
    </TextField>
  )
}
