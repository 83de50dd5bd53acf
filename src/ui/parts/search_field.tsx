/** A search field. Its hint says what is searched. */
import SearchIcon from '@mui/icons-material/SearchRounded'
import InputAdornment from '@mui/material/InputAdornment'
import TextField, { type TextFieldProps } from '@mui/material/TextField'

type SearchFieldProps = TextFieldProps & { readonly hint: string }

/**
 * The caller's props are spread last, so they replace what is set here. The two `slotProps`
 * objects aren't merged: a caller that passes its own has to supply the icon and the label itself.
 */
export const SearchField = ({ hint, size = 'medium', ...field }: SearchFieldProps) => (
  <TextField
    size={size}
    placeholder={hint}
    slotProps={{
      htmlInput: { 'aria-label': hint, enterKeyHint: 'search', autoComplete: 'off' },
      input: {
        startAdornment: (
          <InputAdornment position="start">
            <SearchIcon fontSize={size} />
          </InputAdornment>
        ),
      },
    }}
    {...field}
  />
)
