/**
 * The text fields for recovery words and home server. All screens before the home screen use them, bound to `words` and `home`
 * of their state.
 */
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'

interface WordsFieldProps {
  readonly state: { words: string }
  readonly minRows?: number
  readonly autoFocus?: boolean
}

export const RecoveryWordsField = observer(({ state, minRows = 2, autoFocus }: WordsFieldProps) => {
  const l = useL()
  return (
    <TextField
      data-key="recovery-words"
      label={l.onboardWithWords}
      placeholder={l.recoveryWordsHint}
      {...bindText(state, 'words')}
      multiline
      minRows={minRows}
      maxRows={minRows + 1}
      autoFocus={autoFocus}
      slotProps={{ htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false } }}
    />
  )
})

interface HomeServerFieldProps {
  readonly state: { home: string; readonly serverError: string | undefined }
  /** Shown below the field unless the address has an error. */
  readonly hint: string
  readonly onBlur?: () => void
}

export const HomeServerField = observer(({ state, hint, onBlur }: HomeServerFieldProps) => {
  const l = useL()
  return (
    <TextField
      data-key="home-server"
      label={l.onboardHomeNode}
      {...bindText(state, 'home')}
      onBlur={onBlur}
      error={state.serverError !== undefined}
      helperText={state.serverError ?? hint}
      slotProps={{ htmlInput: { inputMode: 'url', autoComplete: 'off', spellCheck: false } }}
    />
  )
})
