/** Asks for the name of something. */
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from './app_dialog'

interface NameQuestion {
  readonly title: string
  readonly label: string
  /** The present name. */
  readonly name?: string
  readonly longest: number
  readonly hint?: string
  /** What a name has to be; without it any will do. */
  readonly rule?: { readonly text: string; readonly allows: (name: string) => boolean }
}

interface NameDialogProps extends NameQuestion {
  readonly close: (name: string) => void
}

const NameDialog = ({ title, label, name: present = '', longest, hint, rule, close }: NameDialogProps) => {
  const l = useL()
  const [typed, setTyped] = useState(present)
  const name = typed.trim()
  const breaksRule = name !== '' && rule?.allows(name) === false
  return (
    <AppDialog
      title={title}
      width={360}
      action={{ key: 'name-save', label: l.actionSave, run: () => close(name), disabled: name === '' || breaksRule }}
    >
      <TextField
        data-key="name"
        label={label}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        error={breaksRule}
        helperText={breaksRule ? rule?.text : hint}
        autoFocus
        slotProps={{ htmlInput: { maxLength: longest, autoComplete: 'off', spellCheck: false } }}
      />
    </AppDialog>
  )
}

/** Nothing when the person gave none. */
export const askName = (question: NameQuestion) =>
  showDialog<string>((close) => <NameDialog {...question} close={close} />, { floating: true })
